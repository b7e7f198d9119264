import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import { focusComposer } from "../chat/composer.tsx";
import { Button } from "../controls/button.tsx";
import { approvalTitle, requesterLabel } from "../decisions/approval-facts.ts";
import type { WaitingDecisions } from "../decisions/waiting-decisions.ts";
import { reviewApproval } from "./decision-actions.ts";
import { navigate } from "./navigation.ts";
import { useApp } from "./use-app.ts";

/** Says above a conversation what its agents wait for, the oldest first. */
export function DecisionLine({ approvals, questions }: WaitingDecisions) {
  const app = useApp();
  const [approval] = approvals;
  const [question] = questions;
  if (approval) {
    // A gate that carries out nothing is known by its reason alone.
    const isPlainGate = approval.kind === "gate" && !approval.gateTag;
    return (
      <p className="system-line warning" role="status">
        <span>
          {requesterLabel(approval)} waits for your decision: {isPlainGate ? approval.reason : approvalTitle(approval)}
        </span>
        <Button ref={handKeyboardOn} size="sm" onClick={() => reviewApproval(app, approval.id)}>
          Review
        </Button>
      </p>
    );
  }
  if (!question) return null;
  return (
    <p className="system-line warning" role="status">
      <span>
        {vendorLabel(question.askedByVendor)} asks: {question.subject}
      </span>
      <Button ref={handKeyboardOn} size="sm" onClick={() => navigate(app, "control")}>
        Answer
      </Button>
    </p>
  );
}

/** Who took the last decision goes on typing in the conversation. */
function handKeyboardOn(button: HTMLButtonElement) {
  return () => {
    if (document.activeElement === button) focusComposer();
  };
}
