import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";

/** A remembered approval: the same action of the same job needs no second decision until it expires. */
export const ApprovalReceipt = z.strictObject({
  id: z.string(),
  taskId: z.string(),
  expiresAt: IsoTime,
  payloadDigest: z.string(),
});
export type ApprovalReceipt = z.infer<typeof ApprovalReceipt>;
