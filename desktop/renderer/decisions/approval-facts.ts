import { ApprovalEvidence } from "@zova/contracts/approvals/approval-evidence";
import { APPROVAL_GRANT_MS, isGrantableApprovalKind } from "@zova/contracts/approvals/approval-grant";
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import { withDangerousShown } from "@zova/contracts/base/dangerous-text";
import { classifyToolAction } from "@zova/contracts/tools/action";
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import { gateFacts } from "./gate-facts.ts";

const ACTIONS: Record<ApprovalRecord["kind"], string> = {
  merge: "Merge finished work",
  gate: "Pass a gate",
  command: "Run a command",
  deploy: "Deploy",
  dangerous_action: "Take a risky action",
};

export function approvalTitle({ kind, toolName, gateTag }: Pick<ApprovalRecord, "kind" | "toolName" | "gateTag">) {
  if (gateTag) return gateFacts(gateTag)?.action ?? "Unrecognized action";
  return toolName ? `${ACTIONS[kind]}: ${toolName}` : ACTIONS[kind];
}

/** Why it can only be rejected, or null. */
export function approvalBar(
  approval: Pick<ApprovalRecord, "cancelledAt" | "expiresAt" | "gateTag">,
  now = Date.now(),
): string | null {
  if (approval.gateTag && !gateFacts(approval.gateTag)) {
    return "The stored approval binding is malformed or unsupported. Reject it and file a fresh request.";
  }
  if (approval.cancelledAt) {
    return "This permission was cancelled when the session ended or the turn aborted. The agent must file a fresh request.";
  }
  if (approval.expiresAt && !(Date.parse(approval.expiresAt) > now)) {
    return "This permission expired without a decision. Default deny applies; the agent must file a fresh request.";
  }
  return null;
}

const GRANT_DAYS = Math.round(APPROVAL_GRANT_MS.always / (24 * 60 * 60_000));

/** The ways in which one approval stands for further calls that are exactly the same. */
export const REMEMBERED_APPROVALS = {
  session: {
    label: "Approve, don’t ask again",
    note: "Auto-approves this exact action, in this run, for the next 15 minutes.",
    sends: { receiptTtlMs: 15 * 60_000 },
  },
  always: {
    label: "Approve, always in this chat",
    note: `Auto-approves this exact action, in this chat only, for the next ${GRANT_DAYS} days. Revoke it any time.`,
    sends: { grantDuration: "always" },
  },
} as const;
export type Remembering = keyof typeof REMEMBERED_APPROVALS;

/** Commands and work on files; the brain has the last word. */
export function canBeRemembered({ kind, toolName, evidence }: Pick<ApprovalRecord, "kind" | "toolName" | "evidence">) {
  const { data } = ApprovalEvidence.safeParse(evidence);
  if (!data?.payloadDigest || !isGrantableApprovalKind(kind)) return false;
  const { command, path } = data.details;
  if (command) return true;
  const action = classifyToolAction({ toolName: toolName ?? "", path });
  return action?.class === "read" || action?.class === "edit";
}

/** Exactly what is authorised, as text: a command as it would be typed, and every other argument by its name. */
export function approvalEvidence(evidence: unknown): string | null {
  if (evidence === null || evidence === undefined) return null;
  const { success, data } = ApprovalEvidence.safeParse(evidence);
  if (!success) return withDangerousShown(typeof evidence === "string" ? evidence : JSON.stringify(evidence, null, 2));
  const { command, ...rest } = data.details;
  const named = Object.entries(rest)
    // What the agent says of its command stands above it, as the reason. To another tool it may be what counts.
    .filter(([name]) => command === undefined || name !== "description")
    .map(([name, value]) => `${name}: ${value}`);
  return withDangerousShown([command, ...named].filter((part) => part !== undefined).join("\n\n"));
}

export function requesterLabel({ requestedBy }: Pick<ApprovalRecord, "requestedBy">): string {
  return vendorLabel(requestedBy);
}
