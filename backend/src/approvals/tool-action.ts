import { realpathSync } from "node:fs";
import { resolve, sep } from "node:path";
import { ApprovalEvidence } from "@zova/contracts/approvals/approval-evidence";
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import { DEFAULT_TOOL_POSTURE_PROFILE } from "@zova/contracts/permission/posture";
import { classifyToolAction } from "@zova/contracts/tools/action";

export interface ToolCall {
  toolName: string;
  input: Record<string, unknown>;
}

/** "command" runs in a shell, "other" is a tool that ZOVA doesn't know. */
export type ActionClass = "read" | "edit" | "network" | "command" | "other";

interface ToolAction {
  class: ActionClass;
  path?: string | undefined;
}

/** The names under which the agents' tools take a file. */
const PATH_MEMBERS = ["path", "file_path", "filePath", "notebook_path"];

export function isPathMember(name: string): boolean {
  return PATH_MEMBERS.includes(name);
}

export function actionOf({ toolName, input }: ToolCall): ToolAction {
  if (input.command !== undefined) return { class: "command" };
  const path = PATH_MEMBERS.map((name) => input[name]).find((value) => typeof value === "string");
  const known = classifyToolAction({ toolName, path });
  return known && known.class !== "test" ? { class: known.class, path } : { class: "other" };
}

/** The same, told from what the operator was shown. */
export function actionOfApproval({ toolName, evidence }: ApprovalRecord): ToolAction {
  const { details } = ApprovalEvidence.parse(evidence);
  return actionOf({ toolName: toolName ?? "", input: details });
}

/** Reading a file of the folder that the agent works in needs nobody's word. */
export function isAllowedByPosture(action: ToolAction, folder: string | null): boolean {
  const { postures } = DEFAULT_TOOL_POSTURE_PROFILE;
  if (action.class !== "read" || postures.read !== "allow") return false;
  return folder !== null && action.path !== undefined && liesWithin(folder, action.path);
}

function liesWithin(folder: string, path: string): boolean {
  try {
    const root = realpathSync(folder);
    const target = realpathSync(resolve(root, path));
    return target === root || target.startsWith(root.endsWith(sep) ? root : root + sep);
  } catch {
    return false;
  }
}
