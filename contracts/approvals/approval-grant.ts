import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";
import type { ApprovalKind } from "./approval-record.ts";

/** How long an approval of exactly the same action may stand. */
export const APPROVAL_GRANT_MS = { session: 60 * 60_000, always: 7 * 24 * 60 * 60_000 } as const;
export const ApprovalGrantDuration = z.enum(["session", "always"]);
export type ApprovalGrantDuration = z.infer<typeof ApprovalGrantDuration>;

export function isGrantableApprovalKind(kind: ApprovalKind): boolean {
  return kind === "command";
}

/** The operator's word that one exact action needs no further question in one chat. */
export const ApprovalGrant = z.strictObject({
  id: z.string(),
  /** The chat's own task. */
  taskId: z.string(),
  toolName: z.string(),
  actionClass: z.string(),
  /** Absent: the exact payload. */
  resolvedTarget: z.string().optional(),
  payloadDigest: z.string(),
  useCount: z.int().min(0),
  expiresAt: IsoTime,
  revokedAt: IsoTime.optional(),
});
export type ApprovalGrant = z.infer<typeof ApprovalGrant>;
