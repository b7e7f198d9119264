/*
 * Shows a single approval request in a dialog and takes the operator's decision by button or by
 * key. The record is first turned into display facts: gate wording, a plan or plain evidence, and
 * a bar that rules out approval. From these come three permissions, to decide, to approve and to
 * remember, which buttons and keys share. Each decision then goes through one attempt, whose busy
 * and fault states lock the buttons and show what went wrong.
 */
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import type { Chat } from "@zova/contracts/chat/chat";
import type { KeyboardEvent } from "react";
import { Button } from "../controls/button.tsx";
import { Dialog } from "../controls/dialog.tsx";
import { Rows } from "../controls/rows.tsx";
import { shortcut, shortcutKey } from "../navigation/shortcut-catalog.ts";
import { Age } from "../time/age.tsx";
import { useAttempt } from "../use-attempt.ts";
import {
  approvalBar,
  approvalEvidence,
  approvalTitle,
  canBeRemembered,
  REMEMBERED_APPROVALS,
  type Remembering,
  requesterLabel,
} from "./approval-facts.ts";
import { gateFacts } from "./gate-facts.ts";
import { PlanSteps, planOf } from "./plan-steps.tsx";
import "./decisions.css";

export interface ApprovalDialogProps {
  approval: ApprovalRecord;
  chat?: Chat;
  /** Where the asking agent works: often its task's own tree, not the chat's folder. */
  folder?: string | null;
  /** Nothing can be decided while the brain is away. */
  online: boolean;
  /** Fails with a sentence for the operator. */
  onDecide: (status: "approved" | "rejected", remembering?: Remembering) => Promise<void>;
  /**
   * Also called by "Decide later": closing sends no decision, so the request goes on waiting.
   */
  onClose: () => void;
}

/** One decision, with all that it authorises. */
export function ApprovalDialog({ approval, chat, folder, online, onDecide, onClose }: ApprovalDialogProps) {
  const { busy, fault, run } = useAttempt("The decision was not taken. Try again.");
  // Null also for a tag that can't be explained. The scope rows are then left out, and approvalBar
  // forbids approval for the same reason.
  const gate = approval.gateTag ? gateFacts(approval.gateTag) : null;
  const plan = planOf(approval.evidence);
  // A plan is drawn as steps, so its raw text is dropped and the two never appear together.
  const evidence = plan ? null : approvalEvidence(approval.evidence);
  const bar = approvalBar(approval);
  // Enough for a rejection. A second decision can't start while one is under way.
  const mayDecide = online && !busy;
  // The bar holds back approval alone, so a cancelled or expired request can still be rejected and
  // cleared away.
  const mayApprove = mayDecide && !bar;
  // Tells whether the longer approvals are offered at all. Their buttons still need mayApprove to
  // be enabled.
  const mayRemember = canBeRemembered(approval);

  // Takes its arguments from onDecide's own type, so buttons and keys pass the same status and
  // remembering as the prop expects.
  const decide = (...decision: Parameters<typeof onDecide>) => run(() => onDecide(...decision));
  const onKeyDown = (event: KeyboardEvent) => {
    // Combinations with these keys belong to the platform or the app: Ctrl+A should select text,
    // not approve.
    if (event.metaKey || event.ctrlKey || event.altKey) return;
    // With Shift held the browser reports "A" instead of "a". Lower case lets both match, and
    // shiftKey tells them apart further down.
    const key = event.key.toLowerCase();
    // Tests mayDecide, not mayApprove, so the key works on a barred request just as the Reject
    // button does.
    if (key === shortcutKey("global.reject") && mayDecide) void decide("rejected");
    if (key !== shortcutKey("global.approve") || !mayApprove) return;
    // Without Shift it approves once, with Shift for the session. Where the request can't be
    // remembered, Shift with the key does nothing rather than fall back to approving once. The
    // "always" choice has no key here.
    if (!event.shiftKey) void decide("approved");
    else if (mayRemember) void decide("approved", "session");
  };

  // Key presses inside the dialog bubble up to this element through React's tree, so one handler
  // serves them wherever the focus is within it.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: shortcuts of the dialog's own buttons.
    <div onKeyDown={onKeyDown}>
      <Dialog
        open
        onClose={onClose}
        title={approvalTitle(approval)}
        description={approval.reason}
        className="approval-dialog"
        footer={
          <>
            <Button variant="ghost" data-autofocus="" onClick={onClose}>
              Decide later
            </Button>
            <Button variant="destructive" disabled={!mayDecide} onClick={() => decide("rejected")}>
              Reject <kbd className="ui-kbd">R</kbd>
            </Button>
            <Button variant="default" disabled={!mayApprove} onClick={() => decide("approved")}>
              Approve once <kbd className="ui-kbd">A</kbd>
            </Button>
          </>
        }
      >
        {gate && <p className="approval-consequence">{gate.consequence}</p>}
        {plan && <PlanSteps {...plan} />}
        {evidence && (
          // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keyboard.
          <pre className="approval-evidence" tabIndex={0}>
            {evidence}
          </pre>
        )}
        <Rows
          rows={[
            ...(gate ? [{ label: "Scope", value: gate.scope }] : []),
            ...(gate ? [{ label: "Approval scope", value: gate.authority }] : []),
            {
              label: "Asked by",
              value: (
                <span title={new Date(approval.createdAt).toLocaleString()}>
                  {requesterLabel(approval)} · <Age since={approval.createdAt} sentence />
                </span>
              ),
            },
            ...(chat ? [{ label: "Session", value: chat.title }] : []),
            ...(folder ? [{ label: "Folder", value: folder }] : []),
          ]}
        />
        {mayRemember && (
          <ul className="approval-remember">
            {(["session", "always"] as const).map((remembering) => (
              <li key={remembering}>
                <Button size="sm" disabled={!mayApprove} onClick={() => decide("approved", remembering)}>
                  {REMEMBERED_APPROVALS[remembering].label}
                  {remembering === "session" && <kbd className="ui-kbd">{shortcut("global.remember").keys[0]}</kbd>}
                </Button>
                <p>{REMEMBERED_APPROVALS[remembering].note}</p>
              </li>
            ))}
          </ul>
        )}
        {bar && <p className="approval-bar">{bar}</p>}
        {!online && <p role="status">ZOVA's local service is away. You can decide as soon as it answers again.</p>}
        {fault && <p role="alert">{fault}</p>}
      </Dialog>
    </div>
  );
}
