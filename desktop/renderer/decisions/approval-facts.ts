import { ApprovalEvidence } from "@zova/contracts/approvals/approval-evidence";
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";

const ACTIONS: Record<ApprovalRecord["kind"], string> = {
  merge: "Merge finished work",
  gate: "Pass a gate",
  command: "Run a command",
  deploy: "Deploy",
  dangerous_action: "Take a risky action",
};

export function approvalTitle({ kind, toolName }: Pick<ApprovalRecord, "kind" | "toolName">): string {
  return toolName ? `${ACTIONS[kind]}: ${toolName}` : ACTIONS[kind];
}

/** Why it can only be rejected, or null. */
export function approvalBar(
  approval: Pick<ApprovalRecord, "cancelledAt" | "expiresAt">,
  now = Date.now(),
): string | null {
  if (approval.cancelledAt) {
    return "This permission was cancelled when the session ended or the turn aborted. The agent must file a fresh request.";
  }
  if (approval.expiresAt && !(Date.parse(approval.expiresAt) > now)) {
    return "This permission expired without a decision. Default deny applies; the agent must file a fresh request.";
  }
  return null;
}

/** Exactly what is authorised, as text: a command as it would be typed, and every other argument by its name. */
export function approvalEvidence(evidence: unknown): string | null {
  if (evidence === null || evidence === undefined) return null;
  const { success, data } = ApprovalEvidence.safeParse(evidence);
  if (!success) return typeof evidence === "string" ? evidence : JSON.stringify(evidence, null, 2);
  // What the agent says of its call stands above it, as the reason.
  const { command, description: _, ...rest } = data.details;
  const named = Object.entries(rest).map(([name, value]) => `${name}: ${value}`);
  return [command, ...named].filter((part) => part !== undefined).join("\n\n");
}

export function requesterLabel({ requestedBy }: Pick<ApprovalRecord, "requestedBy">): string {
  return vendorLabel(requestedBy);
}
