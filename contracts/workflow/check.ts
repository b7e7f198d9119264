import { z } from "zod";

/** A program whose success tells that the work is done. */
export const HarnessCheck = z.object({
  name: z.string().min(1),
  command: z.string().min(1),
  args: z.array(z.string()).optional(),
});
export type HarnessCheck = z.infer<typeof HarnessCheck>;
