/*
 * Defines the answer to whether an ACP lane may run: an admission with its proofs, or a refusal
 * with a code. One list of capabilities drives the enum, the length of the proof and decision
 * lists, and the check of their order. Starting a session answers with the same form of refusal,
 * so a caller can handle both alike.
 */
import { z } from "zod";
import { addIssue, BareDigest, UtcTimestamp } from "../base/forms.ts";

/** What a lane must prove before it may run. Proofs and decisions are listed in this order. */
export const acpCapabilities = [
  "session.start",
  "session.prompt.text",
  "session.update.agent_message",
  "session.update.tool_call",
  "session.update.tool_call_update",
  "session.update.usage",
  "session.permission.request",
  "session.followup.next_turn",
  "session.interrupt",
  "session.load",
  "session.mcp.stdio",
] as const;

/**
 * Built from the list above, so a new capability is accepted here at once. It also makes the
 * required lists one longer, and records with the former number of proofs stop parsing.
 */
const AcpCapability = z.enum(acpCapabilities);

export const AcpAdmissionCode = z.enum([
  "acp_lane_not_enabled",
  "transport_contract_not_requested",
  "contract_vendor_mismatch",
  "contract_kind_mismatch",
  "contract_role_refused",
  "contract_capability_mode_refused",
  "job_not_running",
  "runner_lease_replaced",
  "capability_resolver_unavailable",
  "capability_evidence_store_unavailable",
  "capability_parity_mismatch",
  "compiled_capability_refused",
  "binary_unavailable",
  "binary_drift",
  "proof_missing",
  "proof_failed",
  "proof_unsupported",
  "proof_unknown",
  "proof_expired",
  "proof_revoked",
  "issuer_revoked",
  "wire_version_mismatch",
  "schema_mismatch",
  "data_dir_exposure",
  "sandbox_unavailable",
  "conformance_store_unavailable",
  "turn_in_flight",
  "process_unavailable",
  "process_died_mid_turn",
  "cancellation_unconfirmed",
  "resume_unproven",
  "frozen_history",
  "uncertain_gate",
  "generation_fenced",
]);
export type AcpAdmissionCode = z.infer<typeof AcpAdmissionCode>;

/**
 * The capability may be left out, but an empty detail is refused, as is any member not named here.
 */
export const AcpAdmissionRefusal = z.strictObject({
  code: AcpAdmissionCode,
  capability: AcpCapability.optional(),
  detail: z.string().min(1).max(2048),
});
export type AcpAdmissionRefusal = z.infer<typeof AcpAdmissionRefusal>;

export const AcpProofRef = z.strictObject({
  capability: AcpCapability,
  proofId: z.string().min(1).max(256),
  /** Null for a proof that does not expire. */
  expiresAt: UtcTimestamp.nullable(),
});
export type AcpProofRef = z.infer<typeof AcpProofRef>;

/**
 * Spread into both outcomes below, so a denial carries the same three digests as an approval.
 */
const decisionDigests = {
  resultDigest: BareDigest,
  explanationDigest: BareDigest,
  decisionRecordDigest: BareDigest,
};

/**
 * A reason belongs to a denial alone: the strict object refuses it on an available capability.
 */
export const AcpCapabilityDecision = z.discriminatedUnion("outcome", [
  z.strictObject({ outcome: z.literal("available"), capability: AcpCapability, ...decisionDigests }),
  z.strictObject({
    outcome: z.literal("denied"),
    capability: AcpCapability,
    reason: z.string().min(1).max(64),
    ...decisionDigests,
  }),
]);
export type AcpCapabilityDecision = z.infer<typeof AcpCapabilityDecision>;

/**
 * Compares by position and reports each entry that is out of place, under a path such as
 * `proofRefs.8.capability`. A list that is too short but in order gets no issue from here; its
 * length is checked by the array schema.
 */
function refuseMisplaced(
  list: "proofRefs" | "capabilityDecisions",
  entries: readonly { capability: string }[],
  message: string,
  context: z.RefinementCtx,
) {
  for (const [index, { capability }] of entries.entries()) {
    if (capability !== acpCapabilities[index]) addIssue(context, [list, index, "capability"], message);
  }
}

/**
 * The fixed length and the fixed order together mean exactly one proof for each capability,
 * without gaps or duplicates. The decisions may be missing as a whole, but once given they must be
 * complete too. The empty default in the refinement serves the check alone and does not appear in
 * the parsed admission.
 */
export const AcpLaneAdmission = z
  .strictObject({
    contractId: z.literal("opencode-acp-production-v1"),
    runtimeIdentityDigest: BareDigest,
    proofRefs: z.array(AcpProofRef).length(acpCapabilities.length),
    capabilityDecisions: z.array(AcpCapabilityDecision).length(acpCapabilities.length).optional(),
    checkedAt: UtcTimestamp,
    earliestExpiresAt: UtcTimestamp.nullable(),
  })
  .superRefine(({ proofRefs, capabilityDecisions = [] }, context) => {
    refuseMisplaced("proofRefs", proofRefs, "proof refs must follow the fixed capability order", context);
    refuseMisplaced(
      "capabilityDecisions",
      capabilityDecisions,
      "compiler decisions must follow the fixed capability order",
      context,
    );
  });
export type AcpLaneAdmission = z.infer<typeof AcpLaneAdmission>;

/**
 * `admitted` selects the branch, and as both are strict, a result cannot carry an admission and a
 * refusal together.
 */
export const AcpAdmissionResult = z.discriminatedUnion("admitted", [
  z.strictObject({ admitted: z.literal(true), admission: AcpLaneAdmission }),
  z.strictObject({ admitted: z.literal(false), refusal: AcpAdmissionRefusal }),
]);
export type AcpAdmissionResult = z.infer<typeof AcpAdmissionResult>;

/**
 * A started session has a generation of at least 1, so 0 does not parse.
 */
export const AcpSessionStartResult = z.discriminatedUnion("ok", [
  z.strictObject({ ok: z.literal(true), sessionId: z.string().min(1).max(256), generation: z.int().min(1) }),
  z.strictObject({ ok: z.literal(false), refusal: AcpAdmissionRefusal }),
]);
export type AcpSessionStartResult = z.infer<typeof AcpSessionStartResult>;
