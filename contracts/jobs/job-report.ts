import { z } from "zod";
import { VendorQuota } from "../fleet/vendor-readiness.ts";

/** How a job ended, as its runner saw it. */
export const JobReport = z.strictObject({
  status: z.enum(["done", "failed", "interrupted"]),
  exitCode: z.int().nullable().default(null),
  /** The agent's last words, or why it failed: the first line names the reason. */
  result: z.string().max(65_536),
  failureClass: z.string().min(1).max(100).nullable().default(null),
  /** What the vendor said about its limits when it refused the agent. */
  quota: VendorQuota.optional(),
});
export type JobReport = z.infer<typeof JobReport>;

export const JobProgress = z.strictObject({
  currentActivity: z.string().max(200).optional(),
  executionPath: z.string().min(1).max(4096).optional(),
  ptySessionId: z
    .string()
    .regex(/^pty:job:[A-Za-z0-9_-]{1,128}:[a-f0-9]{8,64}$/)
    .optional(),
  vendorSessionId: z.string().min(1).max(500).optional(),
  /** The vendor's tool was started: from now on nobody can say that nothing happened. */
  launched: z.literal(true).optional(),
});
export type JobProgress = z.infer<typeof JobProgress>;
