import { z } from "zod";

export const ReviewVerdict = z.enum(["approve", "concerns", "blocked"]);
export type ReviewVerdict = z.infer<typeof ReviewVerdict>;

/** A reviewer's judgement. It advises and never grants anything by itself. */
export const ReviewReport = z.object({
  verdict: ReviewVerdict,
  reviewedArtifact: z.discriminatedUnion("kind", [
    z.object({ kind: z.literal("handoff"), handoffId: z.string().trim().min(1).max(128) }),
    z.object({ kind: z.literal("legacy-unscoped") }),
  ]),
  authority: z.literal("advisory"),
});
export type ReviewReport = z.infer<typeof ReviewReport>;

/** Brings a stored handoff packet of any age to the present form, as a copy, before it is parsed. */
export function normalizeLegacyReviewVerdict(packet: unknown): unknown {
  if (typeof packet !== "object" || packet === null || Array.isArray(packet)) return packet;
  const current = withoutUntrustedClosure(packet as Record<string, unknown>);
  if (current.reviewReport !== undefined) return current;
  const verdict = ReviewVerdict.safeParse(current.reviewVerdict);
  if (!verdict.success) return current;
  const reviewReport: ReviewReport = {
    verdict: verdict.data,
    reviewedArtifact: { kind: "legacy-unscoped" },
    authority: "advisory",
  };
  return { ...current, reviewReport };
}

/** Only packets of schema version 3 carry closure fields that can be relied on. */
function withoutUntrustedClosure(packet: Record<string, unknown>): Record<string, unknown> {
  const version = packet.schemaVersion ?? 1;
  if (version !== 1 && version !== 2) return packet;
  const { closureReason, closureTarget, closureSummary, owedWorkItemIds, owedWorkItemIdsOmitted, ...rest } = packet;
  return { ...rest, closureEvidence: "unavailable_legacy" };
}
