/*
 * Decides whether the review of a job's changes rules out merging them, and words the refusal. A
 * review that is absent or not "ok" is refused first, then one whose verdict is "review-blind".
 * Both go through refusalLine, which gives them the same surface and the same operator wording.
 */
import { buildRefusal, type RefusalEvidence, renderRefusalLine } from "@zova/contracts/refusals/record";

/** What the review of a job's changes tells of merging them. */
export interface ReviewDiff {
  status: string;
  reason?: string;
  action?: string;
  impact?: {
    verdict: string;
    notes: readonly string[];
    totals: { changedFiles: number; blindFiles: number };
    blindFiles: readonly string[];
  };
}

/** Why a merge can't be approved on this evidence, or null. Without evidence it never can. */
export function mergeShipRefusal(review: ReviewDiff | undefined): string | null {
  // A missing review has no status, so it fails this test too.
  if (review?.status !== "ok") {
    // Keeps two cases apart: no review at all, and a review that failed without saying why.
    const reason = review ? (review.reason ?? "no reason given") : "no review response";
    return refusalLine({
      rule: "ship.review_unavailable",
      summary: "Can't ship — graph review evidence is unavailable.",
      evidence: [{ label: "reason", value: reason }],
      action: review?.action ?? "re-index the workspace or repair review_diff, then retry approval",
    });
  }
  const { impact } = review;
  if (impact?.verdict !== "review-blind") return null;
  // Of the notes and blind files just the first is quoted, and an empty list adds no entry. The
  // totals still give the full numbers.
  const { notes, totals, blindFiles, verdict } = impact;
  return refusalLine({
    rule: "ship.review_blind",
    summary:
      "Can't ship — REVIEW BLIND: changed files are unindexed or the index is stale, so 0 affected flows is not a pass.",
    evidence: [
      ...notes.slice(0, 1).map((value) => ({ label: "note", value })),
      { label: "verdict", value: verdict },
      { label: "changedFiles", value: totals.changedFiles },
      { label: "blindFiles", value: totals.blindFiles },
      ...blindFiles.slice(0, 1).map((value) => ({ label: "firstBlindFile", value })),
    ],
    action: "re-index, or review every blind file and attest before approving",
  });
}

function refusalLine(draft: { rule: string; summary: string; evidence: RefusalEvidence[]; action: string }): string {
  // The action is taken out because buildRefusal gets it nested in nextAction, not beside the
  // summary.
  const { action, ...rest } = draft;
  const refusal = buildRefusal({
    ...rest,
    surface: "desktop merge approval",
    nextAction: { kind: "operator", action },
  });
  return renderRefusalLine(refusal, "operator");
}
