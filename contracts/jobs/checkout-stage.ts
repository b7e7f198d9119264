import { z } from "zod";

/** How far a job's working tree is made; the content of a "checkout.stage" chunk. */
export const CheckoutStageProgress = z.strictObject({
  stage: z.string().min(1),
  index: z.int().min(1),
  total: z.int().min(1),
  status: z.enum(["started", "done", "failed"]),
  /** The end of what the stage printed. */
  tail: z.string().max(200).optional(),
});
export type CheckoutStageProgress = z.infer<typeof CheckoutStageProgress>;
