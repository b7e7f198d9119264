/*
 * Lists the durable approvals and lets the operator revoke those still live. The grants are
 * fetched over the bridge when the panel mounts, when the filter changes, on Refresh and after a
 * revocation. Rows get everything through props and hold no state; status and remaining time are
 * worked out on each render from the grant's dates and a shared clock value.
 */
import type { ApprovalGrant } from "@zova/contracts/approvals/approval-grant";
import type { Chat } from "@zova/contracts/chat/chat";
import { useCallback, useEffect, useState } from "react";
import { Button } from "../controls/button.tsx";
import { cn } from "../controls/cn.ts";
import { countOf } from "../count-of.ts";
import { reasonOf } from "../reason-of.ts";
import { useMinute } from "../time/use-minute.ts";
import { expiryLabel, grantStatusLabel } from "./approval-grant.ts";

/** What the operator has approved for good, and the way to take it back. */
export function ApprovalGrantsPanel({ chats }: { chats: readonly Chat[] }) {
  // Null means that no answer has come yet and shows "Loading…"; an empty list means that the
  // loading is over.
  const [grants, setGrants] = useState<readonly ApprovalGrant[] | null>(null);
  const [fault, setFault] = useState<string | null>(null);
  // Id of the grant whose revocation is under way; it disables that row's button and changes its
  // label.
  const [revokingId, setRevokingId] = useState<string | null>(null);
  const [showsAll, setShowsAll] = useState(false);
  // One reading of the clock for all rows, so that a row's status and its remaining time are
  // judged at the same moment.
  const now = useMinute();

  // Tied to `showsAll`, so switching the filter makes a new `load`, which in turn runs the effect
  // below and fetches again. It handles its own failures and does not reject.
  const load = useCallback(async () => {
    setFault(null);
    try {
      setGrants(await window.zova.listApprovalGrants({ activeOnly: !showsAll }));
    } catch (error) {
      setFault(reasonOf(error, "The approvals could not be read. Press Refresh to try again."));
      // Without this, a failed first read would leave the list null and "Loading…" on the page
      // beside the fault.
      setGrants([]);
    }
  }, [showsAll]);
  // `void` drops the promise, since React takes an effect's return value for a cleanup function.
  useEffect(() => void load(), [load]);

  const revoke = async (id: string) => {
    setRevokingId(id);
    try {
      await window.zova.revokeApprovalGrant(id);
      // Reads the list anew instead of editing it here: the revoked grant drops out of the live
      // list, or shows up as revoked under "Show all". As `load` catches its own errors, the catch
      // below speaks for the revocation alone.
      await load();
    } catch (error) {
      setFault(reasonOf(error, "The approval was not revoked. Try again."));
    }
    // Reached after success and failure alike, so the button can be pressed again.
    setRevokingId(null);
  };

  return (
    <section className="authority" aria-label="Durable approvals">
      <div className="page-line">
        <h3>Durable approvals</h3>
        <Button size="sm" aria-pressed={showsAll} onClick={() => setShowsAll(!showsAll)}>
          {showsAll ? "Live only" : "Show all"}
        </Button>
        <Button size="sm" onClick={load}>
          Refresh
        </Button>
      </div>
      <p className="page-note">
        Each of these is one exact action you already approved with “always”, in one chat. None of them approves an
        agent, a tool in general, or anything outside the chat it was minted in.
      </p>
      {fault && <p role="alert">{fault}</p>}
      {!grants && <p className="page-note">Loading…</p>}
      {grants?.length === 0 && (
        <p className="page-note">
          {showsAll
            ? "No grants have ever been minted in this workspace."
            : "No live grants. One exists only after you choose “always” on an approval."}
        </p>
      )}
      {!!grants?.length && (
        <ul>
          {grants.map((grant) => (
            <GrantRow
              key={grant.id}
              grant={grant}
              chat={chats.find(({ taskId }) => taskId === grant.taskId)?.title ?? grant.taskId}
              now={now}
              revoking={revokingId === grant.id}
              onRevoke={() => revoke(grant.id)}
            />
          ))}
        </ul>
      )}
    </section>
  );
}

interface GrantRowProps {
  grant: ApprovalGrant;
  /**
   * The chat's title, or the task id when no chat in the list belongs to that task.
   */
  chat: string;
  now: number;
  revoking: boolean;
  onRevoke: () => void;
}

function GrantRow({ grant, chat, now, revoking, onRevoke }: GrantRowProps) {
  // A grant without a resolved target is described as bound to the exact payload.
  const { toolName, actionClass, resolvedTarget = "this exact payload", payloadDigest, useCount } = grant;
  const status = grantStatusLabel(grant, now);
  // All three texts are built and the status picks one, so a negative remaining time of a lapsed
  // grant never reaches the page.
  const end = { live: `ends ${expiryLabel(grant, now)}`, revoked: "no longer spendable", expired: "lapsed" }[status];
  const used = `used ${countOf(useCount, "time")}`;
  return (
    <li className={cn(status !== "live" && "inert")}>
      <div>
        <p title={resolvedTarget}>
          <strong>{toolName}</strong> {status} · {actionClass} · {resolvedTarget}
        </p>
        <small>{[`chat ${chat}`, `digest ${payloadDigest.slice(0, 12)}…`, used, end].join(" · ")}</small>
      </div>
      {status === "live" && (
        <Button size="sm" disabled={revoking} onClick={onRevoke}>
          {revoking ? "Revoking…" : "Revoke"}
        </Button>
      )}
    </li>
  );
}
