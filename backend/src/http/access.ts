/*
 * Decides whether a sender may use an operation, from the row's access and needs and the kind of
 * principal. Open rows let everybody through; otherwise unknown senders get 401, and known ones
 * without the right get 403. Passing means returning without a refusal.
 */
import type { Need, Operation } from "@zova/client/operations/operation";
import { ATTACHED_COORDINATOR_MODE, isCoordinatorCapabilityMode } from "@zova/contracts/tools/tiers";
import type { Principal } from "./authenticate.ts";
import { refuse } from "./refusal.ts";

/** Whether this kind of sender may use the row at all. */
export function requireAccess(row: Operation, principal: Principal): void {
  if (row.access === "open") return;
  requireKnownSender(principal);
  const isOperator = principal.kind === "operator";
  // Comes before the general check, which would refuse this install too, but with the less exact
  // capability.tier.
  if (row.needs === "lease" && principal.kind === "install" && principal.host === null) {
    refuse(403, "runner.fenced", "Another runner works for this host now.");
  }
  // Needs are checked only for senders other than the operator.
  if (row.access === (isOperator ? "agent" : "operator") || (!isOperator && !holds(principal, row.needs))) {
    refuse(403, "capability.tier", isOperator ? "Only agents can do this." : "Agents can't do this: ask the operator.");
  }
}

export function requireKnownSender(principal: Principal): void {
  if (principal.kind !== "nobody") return;
  refuse(401, "authentication_required", "This request needs a valid token of the running ZOVA.");
}

function holds(principal: Principal, need: Need | undefined): boolean {
  if (!need) return true;
  if (need === "lease") return principal.kind === "install" && principal.host !== null;
  if (principal.kind !== "job") return false;
  if (need === "job") return true;
  // An attached coordinator meets the need "coordinator" but none beyond it; the other coordinator
  // modes meet those too.
  return (
    isCoordinatorCapabilityMode(principal.mode) &&
    (need === "coordinator" || principal.mode !== ATTACHED_COORDINATOR_MODE)
  );
}
