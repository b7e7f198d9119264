import type { consentOperations } from "@zova/client/operations/consent";
import type { ConsentActor } from "@zova/contracts/consent/consent-all";
import type { Call, Handlers } from "../http/call.ts";
import { getJob } from "../jobs/jobs.ts";
import { flipConsentAll, getConsentAll } from "./consent-all.ts";
import { clearStandingConsents, grantStandingConsent } from "./standing-consents.ts";

export const consentHandlers: Handlers<keyof typeof consentOperations> = {
  getStandingConsentStatus: ({ store }) => ({ consentAll: getConsentAll(store) }),
  setConsentAll: (call) =>
    call.store.write(() =>
      flipConsentAll(call.store, call.input.enabled, actorOf(call), call.input.cause ?? "operator"),
    ),
  setStandingConsent: ({ store, input }) => {
    store.write(() => grantStandingConsent(store, input));
    return { ok: true };
  },
  clearStandingConsent: ({ store, input }) => {
    store.write(() => clearStandingConsents(store, input));
    return { ok: true };
  },
};

/** An agent's seat is named from its token, whatever the request says. */
function actorOf({ principal, store, input }: Call<"setConsentAll">): ConsentActor {
  if (principal.kind !== "job") return { surface: input.grantedBy };
  return { surface: "mcp-seat", vendor: getJob(store, principal.jobId).vendor, jobId: principal.jobId };
}
