import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";

export const ApprovalKind = z.enum(["merge", "gate", "command", "deploy", "dangerous_action"]);
export type ApprovalKind = z.infer<typeof ApprovalKind>;

/** A decision that an agent asks for. `status` tells pending ones from decided ones in mixed lists. */
export const ApprovalRecord = z.strictObject({
  id: z.string(),
  kind: ApprovalKind,
  status: z.enum(["pending", "approved", "rejected"]),
  taskId: z.string(),
  chatId: z.string().nullable(),
  jobId: z.string().nullable(),
  requestedBy: z.string(),
  reason: z.string(),
  gateTag: z.string().nullable(),
  toolName: z.string().nullable(),
  evidence: z.unknown(),
  /** These three tie a command's approval to the one call that asked. */
  requestNonce: z.string().optional(),
  sessionGeneration: z.int().optional(),
  requestPayloadDigest: z.string().optional(),
  createdAt: IsoTime,
  expiresAt: IsoTime.nullable(),
  cancelledAt: IsoTime.nullable(),
  decidedAt: IsoTime.nullable(),
  decidedBy: z.string().nullable(),
  decisionNotes: z.string().nullable(),
});
export type ApprovalRecord = z.infer<typeof ApprovalRecord>;
