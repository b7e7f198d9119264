/*
 * Turns the two dates of an approval into a status word and a short remaining time, both against a
 * `now` in milliseconds that the caller passes in.
 */
import type { ApprovalGrant } from "@zova/contracts/approvals/approval-grant";

type Life = Pick<ApprovalGrant, "expiresAt" | "revokedAt">;

const MINUTE_MS = 60_000;

/**
 * A revocation outranks the expiry date, so a revoked grant stays "revoked" after its end too. A
 * grant that ends exactly at `now` is already expired.
 */
export function grantStatusLabel({ expiresAt, revokedAt }: Life, now: number): "revoked" | "live" | "expired" {
  if (revokedAt) return "revoked";
  return Date.parse(expiresAt) > now ? "live" : "expired";
}

/** "in 12m", "in 5h", "in 6d". */
export function expiryLabel({ expiresAt }: Life, now: number): string {
  // Each unit is rounded from the one before: 59.66 minutes become 60 and so "in 1h", 90 minutes
  // become "in 2h". Hours run up to 47; 48 reads "in 2d".
  const minutes = Math.round((Date.parse(expiresAt) - now) / MINUTE_MS);
  if (minutes < 60) return `in ${minutes}m`;
  const hours = Math.round(minutes / 60);
  return hours < 48 ? `in ${hours}h` : `in ${Math.round(hours / 24)}d`;
}
