import { z } from "zod";
import { UtcTimestamp } from "../base/forms.ts";
import { HarnessCheck } from "./check.ts";

export const LoopKind = z.enum(["check_repair", "critique_patch", "propose_revise"]);
export type LoopKind = z.infer<typeof LoopKind>;

export const MaxIterations = z.int().min(1).max(10);

/** One step iterates until its checks pass, an evaluator approves, or its budget runs out. */
export const LoopConfig = z.object({
  kind: LoopKind.default("check_repair"),
  maxIterations: MaxIterations.default(3),
  /** Absent: no limit of time. */
  maxWallMs: z.int().min(1).optional(),
  onExhaust: z.literal("escalate").default("escalate"),
  /** Whoever started the loop wants these to pass too, beside those of the job's harness. */
  checks: z.array(HarnessCheck).max(8).optional(),
});
export type LoopConfig = z.infer<typeof LoopConfig>;

export const EvaluatorVerdict = z.object({
  pass: z.boolean(),
  reason: z.string().min(1).max(500),
  fixHints: z.array(z.string().min(1).max(300)).max(10),
});
export type EvaluatorVerdict = z.infer<typeof EvaluatorVerdict>;

export const LoopIteration = z.object({
  iteration: z.int().min(1),
  shell: z.array(
    z.object({
      name: z.string().min(1),
      ok: z.boolean(),
      exitCode: z.int(),
      coverage: z.enum(["covers", "uncovering", "unknown"]).optional(),
      skip: z.enum(["no-suite", "superseded"]).optional(),
    }),
  ),
  evaluator: EvaluatorVerdict.extend({ laneKey: z.string().min(1) }).nullable(),
  /** What the next iteration is told to mend. */
  repairSeed: z.string().max(4000),
  degraded: z.string().min(1).max(300).optional(),
  updatedAt: UtcTimestamp,
});
export type LoopIteration = z.infer<typeof LoopIteration>;

export const LoopState = z.enum(["running", "passed", "escalated", "exhausted", "aborted"]);
export type LoopState = z.infer<typeof LoopState>;
