/*
 * Sends the operator's decisions to the brain: single approvals, answers to questions and the
 * standing consent. Each polls after a successful change so that settled items leave the lists.
 * Deciding and answering reject when the brain didn't take them, so callers must handle that,
 * while approveAll turns its failure into a notice.
 */
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import type { StructuredAnswer } from "../../shared/requests.ts";
import { REMEMBERED_APPROVALS, type Remembering } from "../decisions/approval-facts.ts";
import { mergeShipRefusal, type ReviewDiff } from "../decisions/merge-ship-guard.ts";
import { reasonOf } from "../reason-of.ts";
import { type App, applied } from "./create-app.ts";
import { showNotice } from "./notices.ts";

/** Opens an approval to decide on it. An open panel stays, so that a list of decisions can be worked through. */
export function reviewApproval({ state }: App, approvalId: string): void {
  state.set({ focusedApprovalId: approvalId });
}

export type Decision = "approved" | "rejected";

/** Fails with a sentence for the operator when the decision wasn't taken. */
export async function decide(
  app: App,
  approval: ApprovalRecord,
  status: Decision,
  remembering?: Remembering,
): Promise<void> {
  const { zova, state, poll } = app;
  // Only approving a merge needs its diff looked at first; rejecting one goes straight through.
  if (status === "approved" && approval.kind === "merge") {
    const review = zova.reviewDiff({ jobId: approval.jobId }) as Promise<ReviewDiff>;
    // A diff that can't be read arrives as undefined, and mergeShipRefusal judges that as well.
    // Any refusal is both shown and thrown, before resolveApproval is reached.
    const refusal = mergeShipRefusal(await review.catch(() => undefined));
    if (refusal) {
      showNotice(app, "notice", refusal);
      throw new Error(refusal);
    }
  }
  await zova.resolveApproval({
    approvalId: approval.id,
    status,
    ...(remembering && REMEMBERED_APPROVALS[remembering].sends),
  });
  // The operator may have opened another approval during the wait, and that one must stay open.
  if (state.get().focusedApprovalId === approval.id) state.set({ focusedApprovalId: null });
  await poll.tick();
}

export async function answerQuestion(
  app: App,
  answer: { questionId: string; taskId: string; answer: string },
): Promise<void> {
  const { answered } = await applied(app, app.zova.answerQuestion(answer));
  // The poll has already run by now, so the lists are current even when the answer came too late.
  if (!answered) throw new Error("This question is no longer open.");
}

export async function answerQuestionSet(app: App, answer: StructuredAnswer): Promise<void> {
  const result = await applied(app, app.zova.answerQuestionSet(answer));
  if (!result.accepted) throw new Error(result.message);
}

/** The standing consent for what agents ask routinely. */
export async function approveAll(app: App, enabled: boolean): Promise<void> {
  app.state.set({ savingConsent: true });
  try {
    await app.zova.setFullAuto(enabled);
    if (!enabled) showNotice(app, "notice", "Approve all agents is off. Standing-consent records were cleared.");
  } catch (error) {
    showNotice(app, "notice", reasonOf(error, "Could not update all-agent approval."));
  }
  await app.poll.tick();
  // Comes after the tick, or the switch would unlock while still showing the old consent.
  app.state.set({ savingConsent: false });
}
