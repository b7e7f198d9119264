import type { ApprovalEvidence } from "@zova/contracts/approvals/approval-evidence";
import { canonicalJson } from "@zova/contracts/base/canonical-json";
import { REDACTED, redact } from "@zova/core/redact";
import { digestOf } from "../digest-of.ts";
import { refuse } from "../http/refusal.ts";
import { type ActionClass, actionOf, isPathMember, type ToolCall } from "./tool-action.ts";

const PART_MAX = 2000;
/** A call that fills more can't be judged by anybody. */
const MOST_PARTS = 24;
const FILE_TEXT_MAX = 16_000;

const impact: Record<ActionClass, Pick<ApprovalEvidence, "riskLevel" | "impactIfApproved">> = {
  read: { riskLevel: "low", impactIfApproved: "The agent reads this once." },
  edit: { riskLevel: "medium", impactIfApproved: "The agent changes this file once." },
  network: { riskLevel: "medium", impactIfApproved: "The agent asks this address once." },
  command: { riskLevel: "unknown", impactIfApproved: "This command runs once on your machine." },
  other: { riskLevel: "unknown", impactIfApproved: "This tool is used once, with exactly these arguments." },
};

/** All that the operator has to see of a tool call, and its digest. */
export function evidenceOf({ toolName, input }: ToolCall, folder: string | null): ApprovalEvidence {
  const action = actionOf({ toolName, input }).class;
  const parts = Object.entries(input).flatMap(([name, value]) => {
    const text = withSecretsMasked(typeof value === "string" ? value : JSON.stringify(value));
    return partsOf(isPathMember(name) ? "path" : name.slice(0, 100), action === "edit" ? withoutMiddle(text) : text);
  });
  const details = Object.fromEntries(parts);
  if (parts.length > MOST_PARTS) {
    refuse(413, "permission.too_long", "This is too long to be judged: use a script or shorter steps.");
  }
  if (Object.keys(details).length < parts.length) {
    refuse(400, "permission.ambiguous", "This call says the same thing twice: give each argument once.");
  }
  return {
    action: action === "command" ? "Bash" : toolName,
    scope: folder?.slice(0, PART_MAX) || "The agent's own session",
    ...impact[action],
    payloadDigest: digestOf(canonicalJson({ toolName, input })),
    details,
  };
}

function partsOf(label: string, text: string): [string, string][] {
  const parts = text.match(/.{1,2000}/gs) ?? [""];
  return parts.map((part, index) => [index === 0 ? label : `${label} ${index + 1}`, part]);
}

/** A long file is known by its beginning and its end; its change shows the rest. */
function withoutMiddle(text: string): string {
  if (text.length <= FILE_TEXT_MAX) return text;
  const half = FILE_TEXT_MAX / 2 - 50;
  return `${text.slice(0, half)}\n… ${text.length - 2 * half} characters are left out here …\n${text.slice(-half)}`;
}

/**
 * The text without tokens and keys. What could do something when it runs is never hidden: a command that was
 * dressed up as a password would be approved unseen.
 */
export function withSecretsMasked(text: string): string {
  const masked = redact(text);
  const pieces = masked.split(REDACTED);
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
