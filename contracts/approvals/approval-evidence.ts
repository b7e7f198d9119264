import { z } from "zod";
import { BareDigest } from "../base/forms.ts";

export const ApprovalRiskLevel = z.enum(["low", "medium", "high", "unknown"]);
export type ApprovalRiskLevel = z.infer<typeof ApprovalRiskLevel>;

/** What exactly an agent wants to do, in the words on which the operator decides. */
export const ApprovalEvidence = z.strictObject({
  /** The tool's name, "Bash" for every shell command. */
  action: z.string().min(1).max(160),
  scope: z.string().min(1).max(2000),
  riskLevel: ApprovalRiskLevel,
  impactIfApproved: z.string().min(5).max(4000),
  payloadDigest: BareDigest.optional(),
  details: z.record(z.string(), z.string().max(2000)).default({}),
});
export type ApprovalEvidence = z.infer<typeof ApprovalEvidence>;
