/*
 * Describes the resizer's settings and, under each vendor's name, the action last chosen with its
 * reason.
 */
import { z } from "zod";

export const FleetResizerStatus = z.strictObject({
  config: z.strictObject({ enabled: z.boolean(), frozen: z.boolean() }),
  /** The latest evaluation of each vendor. */
  evaluations: z.record(
    z.string(),
    z.strictObject({ action: z.strictObject({ kind: z.string(), reason: z.string() }) }),
  ),
});
export type FleetResizerStatus = z.infer<typeof FleetResizerStatus>;
