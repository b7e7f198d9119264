import type { ApprovalEvidence } from "@zova/contracts/approvals/approval-evidence";
import { canonicalJson } from "@zova/contracts/base/canonical-json";
import { redact } from "@zova/core/redact";
import { digestOf } from "../http/authenticate.ts";
import { refuse } from "../http/refusal.ts";
import { type ActionClass, actionOf, isPathMember, type ToolCall } from "./tool-action.ts";

const DETAIL_MAX = 2000;
/** Longer commands can't be judged by anybody. */
const COMMAND_PARTS_MAX = 8;
const MEMBERS_MAX = 24;

const impact: Record<ActionClass, Pick<ApprovalEvidence, "riskLevel" | "impactIfApproved">> = {
  read: { riskLevel: "low", impactIfApproved: "The agent reads this once." },
  edit: { riskLevel: "medium", impactIfApproved: "The agent changes this file once." },
  network: { riskLevel: "medium", impactIfApproved: "The agent asks this address once." },
  command: { riskLevel: "unknown", impactIfApproved: "This command runs once on your machine." },
  other: { riskLevel: "unknown", impactIfApproved: "This tool is used once, with exactly these arguments." },
};

/** What the operator gets to see of a tool call, and the digest of all of it. */
export function evidenceOf(call: ToolCall, folder: string | null): ApprovalEvidence {
  const { toolName, input } = call;
  const action = actionOf(call).class;
  const members = Object.entries(input);
  if (members.length > MEMBERS_MAX)
    refuse(413, "permission.too_long", "This call has too many arguments to be judged.");
  return {
    action: action === "command" ? "Bash" : toolName,
    scope: folder?.slice(0, DETAIL_MAX) || "The agent's own session",
    ...impact[action],
    payloadDigest: digestOf(canonicalJson({ toolName, input })),
    details: Object.fromEntries(members.flatMap(([name, value]) => detailsOf(name, value))),
  };
}

/** Commands and paths are shown whole, in parts when they are long; the middle of a long text is left out, and says so. */
function detailsOf(name: string, value: unknown): [string, string][] {
  const text = withSecretsMasked(typeof value === "string" ? value : JSON.stringify(value));
  const label = isPathMember(name) ? "path" : name.slice(0, 100);
  if (text.length <= DETAIL_MAX) return [[label, text]];
  if (name !== "command" && !isPathMember(name)) {
    const half = DETAIL_MAX / 2 - 50;
    return [[label, `${text.slice(0, half)}\n… ${text.length - 2 * half} characters …\n${text.slice(-half)}`]];
  }
  const parts = text.match(/.{1,2000}/gs) ?? [];
  if (parts.length > COMMAND_PARTS_MAX) {
    refuse(413, "permission.too_long", "This command is too long to be judged: use a script or shorter steps.");
  }
  return parts.map((part, index) => [index === 0 ? label : `${label} ${index + 1}`, part]);
}

/**
 * The text without tokens and keys. What could do something when it runs is never hidden: a command that was
 * dressed up as a password would be approved unseen.
 */
export function withSecretsMasked(text: string): string {
  const masked = redact(text);
  const pieces = masked.split("[redacted]");
  const last = pieces.pop() ?? "";
  let position = 0;
  for (const [index, piece] of pieces.entries()) {
    const start = text.indexOf(piece, position);
    if (start < 0 || (index === 0 && start > 0) || !isHarmless(text.slice(position, start))) return text;
    position = start + piece.length;
  }
  const end = text.length - last.length;
  const isWhole = end >= position && text.endsWith(last) && isHarmless(text.slice(position, end));
  return isWhole ? masked : text;
}

function isHarmless(hidden: string): boolean {
  return /^[\w.~+=-]*$/.test(hidden);
}
