/*
 * Holds the rows for the vendors' seat counts, the resizer's frozen switch, the vendors' readiness
 * and the warm-session setting. Both writes answer in the schema of the matching read, so a caller
 * can take its new state from the answer without asking again. The two readiness rows share the
 * `refresh` member and a longer wait, while the others keep the client's usual 10 s.
 */
import { IsoTime } from "@zova/contracts/base/iso-time";
import { Fleet } from "@zova/contracts/fleet/fleet";
import { FleetResizerStatus } from "@zova/contracts/fleet/fleet-resizer";
import { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import { z } from "zod";
import { operation } from "./operation.ts";

/**
 * The default makes the member optional for callers, so `getVendorReadiness()` works without an
 * argument, while the brain's function gets a boolean either way.
 */
const refresh = z.boolean().default(false);
/** A forced probe asks every vendor's tool, each within 8 s. */
const PROBE_MS = 20_000;

/**
 * `counts` comes from Fleet's own shape, so a change to that contract reaches both this write and
 * the request for it in `requestFleet`.
 */
export const fleetOperations = {
  getFleet: operation({
    method: "GET",
    path: "/api/fleet",
    access: "either",
    args: [],
    input: z.strictObject({}),
    answer: Fleet,
  }),
  /** Vendors that are not named keep their seats. */
  setFleet: operation({
    method: "PUT",
    path: "/api/fleet",
    access: "either",
    needs: "direct",
    args: ["counts"],
    input: z.strictObject({ counts: Fleet.shape.counts }),
    answer: Fleet,
  }),
  getFleetResizer: operation({
    method: "GET",
    path: "/api/fleet/resizer",
    access: "operator",
    args: [],
    input: z.strictObject({}),
    answer: FleetResizerStatus,
  }),
  setFleetResizer: operation({
    method: "PUT",
    path: "/api/fleet/resizer",
    access: "operator",
    args: ["frozen"],
    input: z.strictObject({ frozen: z.boolean() }),
    answer: FleetResizerStatus,
  }),
  getVendorReadiness: operation({
    method: "GET",
    path: "/api/vendors/readiness",
    access: "either",
    args: [],
    pick: "vendors",
    timeoutMs: PROBE_MS,
    input: z.strictObject({ refresh }),
    answer: z.strictObject({ vendors: z.array(VendorReadiness) }),
  }),
  getFleetReadinessReport: operation({
    method: "GET",
    path: "/api/fleet/readiness",
    access: "either",
    args: [],
    timeoutMs: PROBE_MS,
    input: z.strictObject({ refresh }),
    answer: z.strictObject({ vendors: z.array(VendorReadiness), checkedAt: IsoTime }),
  }),
  /** Whether agents' sessions are kept warm between jobs. */
  getWarmSessionPoolOptIn: operation({
    method: "GET",
    path: "/api/settings/warm-sessions",
    access: "operator",
    args: [],
    pick: "enabled",
    input: z.strictObject({}),
    answer: z.strictObject({ enabled: z.boolean() }),
  }),
};
