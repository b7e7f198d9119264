/*
 * Two closed vocabularies that share five words but cannot stand in for each other: "review" fails
 * as a JobKind, "crew" as a DispatchKind.
 */
import { z } from "zod";

export const JobKind = z.enum([
  "single",
  "crew",
  "loop",
  "repair",
  "verify-review",
  "resume",
  "fork",
  "continuation",
  "delegate",
]);
export type JobKind = z.infer<typeof JobKind>;

/** What a job was sent off for. */
export const DispatchKind = z.enum(["dispatch", "repair", "resume", "fork", "continuation", "review", "delegate"]);
export type DispatchKind = z.infer<typeof DispatchKind>;
