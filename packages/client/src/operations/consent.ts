/*
 * Describes the requests around consent: one switch for everything, and single records that are
 * set or cleared.
 */
import { ConsentAllStatus } from "@zova/contracts/consent/consent-all";
import { StandingConsent } from "@zova/contracts/consent/standing-consent";
import { z } from "zod";
import { Done } from "./forms.ts";
import { operation } from "./operation.ts";

/**
 * The switch and the records have separate routes, and only the operator may write records,
 * whereas a coordinator may also turn the switch. Both members of the clearing filter are
 * optional, so a caller that loses its filter, say through an undefined variable, asks for far
 * more than it meant.
 */
export const consentOperations = {
  getStandingConsentStatus: operation({
    method: "GET",
    path: "/api/consent",
    access: "either",
    args: [],
    input: z.strictObject({}),
    answer: z.strictObject({ consentAll: ConsentAllStatus }),
  }),
  setConsentAll: operation({
    method: "PUT",
    path: "/api/consent/all",
    access: "either",
    needs: "coordinator",
    args: ["enabled", "grantedBy", "cause"],
    input: z.strictObject({
      enabled: z.boolean(),
      grantedBy: z.enum(["desktop", "cli"]),
      cause: z.literal("env").optional(),
    }),
    answer: ConsentAllStatus,
  }),
  setStandingConsent: operation({
    method: "PUT",
    path: "/api/consent/records",
    access: "operator",
    args: [],
    input: StandingConsent,
    answer: Done,
  }),
  /** Without a filter all records go. */
  clearStandingConsent: operation({
    method: "DELETE",
    path: "/api/consent/records",
    access: "operator",
    args: [],
    input: StandingConsent.pick({ scope: true, grantedBy: true }).partial(),
    answer: Done,
  }),
};
