import { isDefaultModel, type LaneProfile } from "@zova/contracts/vendors/lane-profile";
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import type { AgentJob } from "./agent-session.ts";
import type { BorrowedFile } from "./borrow-files.ts";
import { sanitizeGuardedArgs, validateModelForVendor } from "./vendor-capabilities.ts";

/** Everything that starting a vendor's tool takes. */
export interface Launch {
  file: string;
  args: string[];
  env: Record<string, string>;
  /** Written, and then the tool's input is closed; absent for a tool that is talked to. */
  stdin?: string;
  files: LaunchFile[];
  /** Must stand in the operator's folder while the tool runs. */
  borrowed?: BorrowedFile[];
}

/** Private to the operator. */
export type LaunchFile = { path: string } & ({ content: string } | { linkTo: string });

/** An option in one piece, so that its value can't be read as another option. */
export function named(option: string, value: string | undefined): string[] {
  return value === undefined ? [] : [`${option}=${value}`];
}

/** The model to name on the command line; undefined leaves the choice to the vendor. */
export function modelOf({ vendor, profile }: AgentJob): string | undefined {
  const model = profile.model?.trim();
  if (!model || isDefaultModel(model)) return undefined;
  const answer = validateModelForVendor(vendor, model);
  if (!answer.ok) throw new Error(`${VENDOR_REGISTRY[vendor].displayName} can't run with this model: ${answer.reason}`);
  return model;
}

/** A level is a plain word, so that it can't become anything else on a command line. */
export function effortOf({ effort }: AgentJob): string | undefined {
  if (!effort) return undefined;
  if (!/^[a-z]{1,20}$/.test(effort)) throw new Error(`'${effort}' is no reasoning effort.`);
  return effort;
}

/** The vendor's own id of an earlier session. */
export function sessionToResume({ resumeSessionId }: AgentJob): string | undefined {
  if (resumeSessionId !== undefined && !/^\w[\w-]{0,127}$/.test(resumeSessionId)) {
    throw new Error("The session to go on with has no readable id.");
  }
  return resumeSessionId;
}

/** The profile's own arguments without those that would widen what the agent may do, and without the named ones. */
export function extraArgsOf({ vendor, profile }: AgentJob, without: readonly string[] = []): string[] {
  const widening = [...VENDOR_REGISTRY[vendor].execution.guards.wideningFlags, ...without];
  const kept: string[] = [];
  let dropsValue = false;
  for (const arg of sanitizeGuardedArgs(profile.extraArgs, { interactive: true }).args) {
    if (dropsValue && !arg.startsWith("-")) continue;
    dropsValue = widening.includes(arg);
    if (!dropsValue && !widening.includes(arg.split("=")[0]!)) kept.push(arg);
  }
  return kept;
}

/** The agent works without writing: its profile says so, or it coordinates others. */
export function isReadOnly({ coordinator, profile }: AgentJob): boolean {
  return coordinator === true || profile.sandbox === "read-only";
}

/** The MCP servers by name, as most vendors write them down. */
export function mcpServersOf({ mcpServers }: LaneProfile): Record<string, object> {
  return Object.fromEntries(
    mcpServers.map(({ name, command, args, env, url }) => [name, command ? { command, args, env } : { url }]),
  );
}
