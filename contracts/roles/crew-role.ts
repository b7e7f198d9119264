/*
 * Fixes the most that each built-in role may do and names the tools that count as writing,
 * destructive or read-only. The catalogue is the one table behind the authority lookups here, and
 * role contracts are seeded from it and measured against it. The tool lists further down are plain
 * names, from which the lower-case set, the prefixed MCP names and the shell patterns are derived
 * once at load. A change to a base list therefore reaches its derived form without a second edit.
 */
import { z } from "zod";
import { frozen } from "../base/frozen.ts";
import { MCP_TOOL_PREFIX } from "../tools/mcp-name.ts";
import type { PermissionMode, SandboxMode } from "../vendors/lane-profile.ts";
import type { RuntimeCapability } from "./runtime-capability.ts";

/** In catalogue order, which is the order of every list of roles. */
export const CrewRole = z.enum(["orchestrator", "architect", "implementer", "reviewer", "qa", "scout", "docs"]);
export type CrewRole = z.infer<typeof CrewRole>;

/**
 * These options don't run from narrow to wide, so their positions must not be compared as ranks;
 * role-contract.ts keeps a separate order for that.
 */
export const RoleAuthority = z.enum(["coordinate", "write", "read-only"]);
export type RoleAuthority = z.infer<typeof RoleAuthority>;

export interface RoleEntry {
  /**
   * Repeats the catalogue key. The Record type demands an entry for every role but doesn't compare
   * this member with its key, so a copied entry needs both changed.
   */
  role: CrewRole;
  authority: RoleAuthority;
  summary: string;
  /** What a lane's runtime must be able to do to hold the role. */
  requiredCapabilities: readonly RuntimeCapability[];
  /**
   * A ceiling, not a setting: a contract may name the same mode or a narrower one.
   */
  maxSandbox: SandboxMode;
  maxPermissionMode: PermissionMode;
  /**
   * Where this is false, a contract that sets its own allowsWriteTools to true is reported as too
   * wide.
   */
  allowsWriteTools: boolean;
}

/** What each role may do at most; no composed profile and no role contract may go further. */
export const roleCatalog: Readonly<Record<CrewRole, Readonly<RoleEntry>>> = frozen({
  orchestrator: {
    role: "orchestrator",
    authority: "coordinate",
    summary: "Plans the mission, assigns roles, dispatches and reconciles the crew.",
    requiredCapabilities: ["canStreamEvents", "canInterrupt", "canBackground"],
    maxSandbox: "workspace-write",
    maxPermissionMode: "default",
    allowsWriteTools: true,
  },
  architect: {
    role: "architect",
    authority: "read-only",
    summary: "Reads the graph and proposes the design; produces plans, not patches.",
    requiredCapabilities: ["canStreamEvents"],
    maxSandbox: "read-only",
    maxPermissionMode: "default",
    allowsWriteTools: false,
  },
  implementer: {
    role: "implementer",
    authority: "write",
    summary: "Makes the change in its own governed worktree.",
    requiredCapabilities: ["canStreamEvents", "supportsWorktrees"],
    maxSandbox: "workspace-write",
    maxPermissionMode: "auto-edits",
    allowsWriteTools: true,
  },
  reviewer: {
    role: "reviewer",
    authority: "read-only",
    summary: "Second opinion on someone else's diff; returns a verdict, never a patch.",
    requiredCapabilities: ["canStreamEvents"],
    maxSandbox: "read-only",
    maxPermissionMode: "default",
    allowsWriteTools: false,
  },
  qa: {
    role: "qa",
    authority: "read-only",
    summary: "Runs the checks and reports what actually failed.",
    requiredCapabilities: ["canStreamEvents"],
    maxSandbox: "read-only",
    maxPermissionMode: "default",
    allowsWriteTools: false,
  },
  scout: {
    role: "scout",
    authority: "read-only",
    summary: "Cheap reconnaissance: locates code, summarizes, answers bounded questions.",
    requiredCapabilities: [],
    maxSandbox: "read-only",
    maxPermissionMode: "strict",
    allowsWriteTools: false,
  },
  docs: {
    role: "docs",
    authority: "write",
    summary: "Writes and repairs documentation alongside a change.",
    requiredCapabilities: ["canStreamEvents"],
    maxSandbox: "workspace-write",
    maxPermissionMode: "auto-edits",
    allowsWriteTools: true,
  },
});

/**
 * Expects a parsed role: a string outside the enumeration finds no entry, and reading its
 * authority would throw.
 */
export function roleAuthorityOf(role: CrewRole): RoleAuthority {
  return roleCatalog[role].authority;
}

/** Whether a job may be given to the role; the coordinator's seat is opened, never dispatched. */
export function isDispatchableRole(role: CrewRole): boolean {
  // Decided by authority and not by name, so a further role with "coordinate" would be
  // undispatchable too. Today that is the orchestrator alone.
  return roleAuthorityOf(role) !== "coordinate";
}

/** Tools that change files, under the names that the vendors give them. */
export const writeToolNames = frozen([
  "Write",
  "Edit",
  "MultiEdit",
  "NotebookEdit",
  "apply_patch",
  "applypatch",
  "str_replace_editor",
  "str_replace_based_edit_tool",
  "create_file",
  "createfile",
  "delete_file",
  "deletefile",
  "move_file",
  "movefile",
  "patch",
  "write_file",
  "writefile",
  "edit_file",
  "editfile",
  "update_file",
  "updatefile",
]);

/**
 * Lower-case the name before asking: "MultiEdit" is held as "multiedit", so has("MultiEdit") is
 * false.
 */
export const lowerCaseWriteToolNames: ReadonlySet<string> = new Set(writeToolNames.map((name) => name.toLowerCase()));

export const destructiveMemoryTools = frozen(["memory_delete", "memory_clone"]);
/**
 * The same tools as an MCP client names them, with the shared prefix in front.
 */
export const destructiveMemoryMcpTools = frozen(destructiveMemoryTools.map((tool) => `${MCP_TOOL_PREFIX}${tool}`));

/**
 * Bare command names without arguments, because each is set into a pattern below.
 */
export const readOnlyShellCommands = frozen([
  "ls",
  "cat",
  "head",
  "tail",
  "wc",
  "rg",
  "pwd",
  "echo",
  "true",
  "basename",
  "dirname",
]);
/**
 * "ls" becomes "Bash(ls:*)", the command followed by whatever arguments.
 */
export const readOnlyShellPatterns = frozen(readOnlyShellCommands.map((command) => `Bash(${command}:*)`));
