/*
 * Answers the consent operations and lets new consent reach requests that already wait. A grant or
 * a switch to on is stored first, and approveWaitingByConsent then runs in the same store.write.
 * Taking consent away only changes what is stored.
 */
import type { consentOperations } from "@zova/client/operations/consent";
import type { ConsentActor } from "@zova/contracts/consent/consent-all";
import { ATTACHED_COORDINATOR_MODE } from "@zova/contracts/tools/tiers";
import { approveWaitingByConsent } from "../approvals/permissions.ts";
import type { Call, Handlers } from "../http/call.ts";
import { refuse } from "../http/refusal.ts";
import { callingJob } from "../jobs/calling-job.ts";
import { flipConsentAll, getConsentAll } from "./consent-all.ts";
import { clearStandingConsents, grantStandingConsent } from "./standing-consents.ts";

export const consentHandlers: Handlers<keyof typeof consentOperations> = {
  getStandingConsentStatus: ({ store }) => ({ consentAll: getConsentAll(store) }),
  setConsentAll: (call) =>
    call.store.write(() => {
      const { store, input } = call;
      // actorOf runs before flipConsentAll is entered, so a refused caller leaves no flip behind.
      // A call without a cause counts as the operator's.
      const status = flipConsentAll(store, input.enabled, actorOf(call), input.cause ?? "operator");
      if (status.enabled) approveWaitingByConsent(store);
      return status;
    }),
  setStandingConsent: ({ store, input }) =>
    store.write(() => {
      grantStandingConsent(store, input);
      approveWaitingByConsent(store);
      return { ok: true };
    }),
  clearStandingConsent: ({ store, input }) => {
    store.write(() => clearStandingConsents(store, input));
    return { ok: true };
  },
};

/** An agent's seat is named from its token, whatever the request says. */
function actorOf({ principal, store, input }: Call<"setConsentAll">): ConsentActor {
  // A caller that isn't a job is recorded with the surface it names itself.
  if (principal.kind !== "job") return { surface: input.grantedBy };
  const { vendor, id, capabilityMode } = callingJob(store, principal);
  // The operator's own session may speak for him; an orchestrator would free its own helpers.
  if (capabilityMode !== ATTACHED_COORDINATOR_MODE) {
    refuse(403, "capability.tier", "Only the operator can consent for all agents.");
  }
  // Reached only by a job in the attached coordinator mode, because refuse throws.
  return { surface: "mcp-seat", vendor, jobId: id };
}
