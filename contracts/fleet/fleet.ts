/*
 * Describes the agents of a fleet and a count from 0 to 3 per key; the schema doesn't compare the
 * counts with the agents listed.
 */
import { z } from "zod";

export const FleetAgent = z.strictObject({
  id: z.string(),
  vendor: z.string(),
  name: z.string(),
  ordinal: z.int().positive(),
  status: z.enum(["working", "idle"]),
  currentTaskId: z.string().nullable(),
  currentJobId: z.string().nullable(),
});
export type FleetAgent = z.infer<typeof FleetAgent>;

export const Fleet = z.strictObject({
  counts: z.record(z.string(), z.int().min(0).max(3)),
  agents: z.array(FleetAgent),
});
export type Fleet = z.infer<typeof Fleet>;
