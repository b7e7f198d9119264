import { z } from "zod";

/** What a coordinating agent's tool printed as errors, or that it waits for input. */
export const ControlPlaneStderrRecord = z.strictObject({
  jobId: z.string().min(1).max(200),
  chatId: z.string().min(1).max(200).optional(),
  vendor: z.string().min(1).max(100),
  controlPlane: z.literal(true),
  stderrAttached: z.boolean(),
  stderrTail: z.string().max(4096),
  stderrTailChars: z.int().min(1).max(4096),
  stdinWaitCause: z.string().min(1).max(2000).optional(),
});
export type ControlPlaneStderrRecord = z.infer<typeof ControlPlaneStderrRecord>;
