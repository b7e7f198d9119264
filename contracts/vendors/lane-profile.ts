import { z } from "zod";

/** From least to most permissive. */
export const PermissionMode = z.enum(["strict", "default", "auto-edits", "full-auto"]);
export type PermissionMode = z.infer<typeof PermissionMode>;

/** From least to most permissive. */
export const SandboxMode = z.enum(["read-only", "workspace-write", "full-access"]);
export type SandboxMode = z.infer<typeof SandboxMode>;

const texts = z.array(z.string()).default([]);
const environment = z.record(z.string(), z.string()).default({});

export const McpServerEntry = z
  .object({
    name: z.string().min(1),
    command: z.string().min(1).optional(),
    args: texts,
    url: z.url().optional(),
    env: environment,
  })
  .refine(
    ({ command, url }) => (command === undefined) !== (url === undefined),
    "Exactly one of command (stdio) or url (http) must be set.",
  );
export type McpServerEntry = z.infer<typeof McpServerEntry>;

/** How one agent lane is launched. Presets, role ceilings and the vendors' compilers all work on this record. */
export const laneProfileSchema = z.object({
  model: z.string().min(1).optional(),
  permissionMode: PermissionMode.optional(),
  sandbox: SandboxMode.optional(),
  mcpServers: z.array(McpServerEntry).default([]),
  contextFiles: texts,
  addDirs: texts,
  allowedTools: texts,
  deniedTools: texts,
  readOnlyShell: z.boolean().optional(),
  env: environment,
  extraArgs: texts,
  /** The vendor's own settings, passed through. */
  rawConfig: z.record(z.string(), z.unknown()).default({}),
});
export type LaneProfile = z.infer<typeof laneProfileSchema>;

/** The controls that a session driver may be unable to enforce. */
export const laneControls = ["sandbox", "permissionMode", "allowedTools", "deniedTools"] as const;
export type LaneControl = (typeof laneControls)[number];

/** Stands for the vendor's own default model. */
export const DEFAULT_MODEL = "zova/default";

export function isDefaultModel(value: unknown): boolean {
  return typeof value === "string" && value.trim() === DEFAULT_MODEL;
}
