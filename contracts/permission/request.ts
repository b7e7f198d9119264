import { z } from "zod";
import { BareDigest, UtcTimestamp } from "../base/forms.ts";

export const PERMISSION_REQUEST_WINDOW_MS = 720 * 60 * 60 * 1000;

const Nonce = z.string().regex(/^[a-f0-9]{32}$/);
const Generation = z.int().min(1);

export const PermissionRequestState = z.enum(["requested", "allowed_once", "denied", "cancelled", "expired"]);
export type PermissionRequestState = z.infer<typeof PermissionRequestState>;

/** Binds a request to one call, so that an allowance can't be replayed for another. New requests always carry it. */
export const PermissionRequestIdentity = z.strictObject({
  requestNonce: Nonce,
  sessionGeneration: Generation,
  toolName: z.string().min(1).max(160),
  requestPayloadDigest: BareDigest,
});
export type PermissionRequestIdentity = z.infer<typeof PermissionRequestIdentity>;

/** The same members as an approval stores them; all null on an old request, which is bound by its id only. */
export const PermissionRequestBinding = z.strictObject({
  requestNonce: Nonce.nullable(),
  sessionGeneration: Generation.nullable(),
  toolName: z.string().nullable(),
  requestPayloadDigest: BareDigest.nullable(),
  expiresAt: UtcTimestamp.nullable(),
  cancelledAt: UtcTimestamp.nullable(),
});
export type PermissionRequestBinding = z.infer<typeof PermissionRequestBinding>;

/** Why an agent can't use a permission. One "taint." code stands for each taint property, in the same order. */
export const PermissionRefusalCode = z.enum([
  "not_found",
  "not_command",
  "not_approved",
  "already_consumed",
  "cancelled",
  "expired",
  "expiry_malformed",
  "binding_required",
  "generation_stale",
  "supervision_lost",
  "identity_mismatch",
  "serialization_conflict",
  "taint.origin_unverified",
  "taint.verification_required",
  "taint.confirmation_required",
  "taint.authority_required",
  "taint.sensitivity_restricted",
  "taint.freshness_required",
  "taint.injection_held",
  "taint.secret_present",
  "taint.fenced",
]);
export type PermissionRefusalCode = z.infer<typeof PermissionRefusalCode>;

/** Looks at the members' types alone; their forms are checked when the request is made. */
export function permissionRequestUsesV2Identity(request: {
  requestNonce?: unknown;
  sessionGeneration?: unknown;
  toolName?: unknown;
  requestPayloadDigest?: unknown;
}): boolean {
  return (
    typeof request.requestNonce === "string" &&
    request.requestNonce !== "" &&
    typeof request.sessionGeneration === "number" &&
    typeof request.toolName === "string" &&
    typeof request.requestPayloadDigest === "string"
  );
}

export function readPermissionRequestExpiry(
  expiresAt: unknown,
  now = new Date(),
): "none" | "live" | "expired" | "malformed" {
  if (expiresAt === undefined || expiresAt === null) return "none";
  const expiry = expiresAt instanceof Date ? expiresAt.getTime() : Date.parse(String(expiresAt));
  if (Number.isNaN(expiry)) return "malformed";
  return expiry <= now.getTime() ? "expired" : "live";
}

/** Whether the operator can still decide it. */
export function permissionRequestIsActionable(
  request: { status: string; cancelledAt?: unknown; expiresAt?: unknown },
  now = new Date(),
): boolean {
  if (request.status !== "pending" || request.cancelledAt) return false;
  const expiry = readPermissionRequestExpiry(request.expiresAt, now);
  return expiry === "none" || expiry === "live";
}

export function shortDigest(digest: string): string {
  return digest.length >= 12 ? `${digest.slice(0, 12)}…` : digest;
}
