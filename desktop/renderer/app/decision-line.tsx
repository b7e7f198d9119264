import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";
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
        <Button size="sm" onClick={() => reviewApproval(app, approval.id)}>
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
      <Button size="sm" onClick={() => navigate(app, "control")}>
        Answer
      </Button>
    </p>
  );
}
