/*
 * Lists what agents wait for on one page: approvals, questions and the standing consent. The
 * desktop state is filtered once by waitingDecisions, and both lists are drawn from the result.
 * Approvals aren't decided here, as their button only hands an id to onReview, while questions are
 * answered in place through their cards. The panel holds no state of its own, so an entry goes
 * away when a new desktop state arrives without it.
 */
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import { useMemo } from "react";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { Button } from "../controls/button.tsx";
import { Page, PageSection } from "../controls/page.tsx";
import { consentText } from "../health/system-health.ts";
import { APPROVE_ALL_NOTE, ApproveAllSwitch, type ApproveAllSwitchProps } from "../settings/approve-all-switch.tsx";
import { VendorIcon } from "../vendors/vendor-icon.tsx";
import { approvalTitle, requesterLabel } from "./approval-facts.ts";
import { QuestionCard, type QuestionCardProps } from "./question-card.tsx";
import { waitingDecisions } from "./waiting-decisions.ts";
import "./decisions.css";

/**
 * The two answer callbacks are gathered by the rest parameter and passed unchanged to each
 * QuestionCard.
 */
export interface DecisionsPanelProps extends Pick<QuestionCardProps, "onAnswer" | "onAnswerSet"> {
  state: DesktopState;
  /**
   * Leaves out consent because the panel fills it from state.consentAll, the same value that the
   * heading beside the switch puts into words.
   */
  approveAll: Omit<ApproveAllSwitchProps, "consent">;
  onReview: (approvalId: string) => void;
}

/** All that agents wait for, in one place. */
export function DecisionsPanel({ state, approveAll, onReview, ...answers }: DecisionsPanelProps) {
  // Worked out again only for a new state object, so a change made inside the old one would not
  // show.
  const { approvals, questions } = useMemo(() => waitingDecisions(state), [state]);
  // Undefined where no chat matches by id or by task. The line under the approval then drops the
  // title together with its dot.
  const titleOf = ({ chatId, taskId }: Pick<ApprovalRecord, "chatId" | "taskId">) =>
    state.chats.find((chat) => chat.id === chatId || chat.taskId === taskId)?.title;
  // While questions can't be read, an empty list doesn't mean that nobody asks, so the alert takes
  // the place of the "no question" note. The note on further questions can stand above a list that
  // is partly filled.
  return (
    <Page title="Control" description="What your agents wait for you to decide, and what they may do without asking.">
      <PageSection title="Approvals">
        {approvals.length === 0 && <p className="page-note">Nothing waits for your approval.</p>}
        {approvals.length > 0 && (
          <ul className="approval-list">
            {approvals.map((approval) => (
              <li key={approval.id}>
                <VendorIcon vendor={approval.requestedBy} size={16} />
                <div>
                  <h3>{approvalTitle(approval)}</h3>
                  <p title={approval.reason}>{approval.reason}</p>
                  <small>{[requesterLabel(approval), titleOf(approval)].filter(Boolean).join(" · ")}</small>
                </div>
                <Button size="sm" onClick={() => onReview(approval.id)}>
                  Review
                </Button>
              </li>
            ))}
          </ul>
        )}
      </PageSection>

      <PageSection title="Questions">
        {state.questionsUnavailable && <p role="alert">Questions could not be read. ZOVA keeps trying.</p>}
        {!state.questionsUnavailable && questions.length === 0 && (
          <p className="page-note">No agent has a question for you.</p>
        )}
        {state.questionsTruncated && (
          <p className="page-note">More questions wait than are listed here. They follow as you answer these.</p>
        )}
        {questions.map((question) => (
          <QuestionCard key={question.id} question={question} online={state.online} {...answers} />
        ))}
      </PageSection>

      <PageSection title="Standing consent">
        <div className="page-line">
          <h3>{consentText(state.consentAll)}</h3>
          <ApproveAllSwitch consent={state.consentAll} {...approveAll} />
        </div>
        <p className="page-note">{APPROVE_ALL_NOTE}</p>
      </PageSection>
    </Page>
  );
}
