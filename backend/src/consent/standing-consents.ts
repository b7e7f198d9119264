/*
 * Stores the consents given to agents of certain vendors and answers whether one of them holds
 * now.
 */
import type { StandingConsent } from "@zova/contracts/consent/standing-consent";
import type { Store } from "../storage/store.ts";
import { where } from "../storage/where.ts";

/** One record for each grantor: a new one replaces the old. */
export function grantStandingConsent(store: Store, { vendors, scope, grantedBy, expiresAt }: StandingConsent): void {
  // On a conflict the vendors, expiry and time are overwritten, not merged: a grant for two
  // vendors followed by one for a single vendor leaves only that one.
  store.run(
    `INSERT INTO standing_consents (scope, granted_by, vendors, expires_at, at) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET vendors = excluded.vendors, expires_at = excluded.expires_at, at = excluded.at`,
    [scope, grantedBy, JSON.stringify(vendors), expiresAt, store.now()],
  );
}

export function clearStandingConsents(
  store: Store,
  filter: Partial<Pick<StandingConsent, "scope" | "grantedBy">>,
): void {
  const { condition, values } = where({ scope: filter.scope, granted_by: filter.grantedBy });
  store.run(`DELETE FROM standing_consents WHERE ${condition}`, values);
}

export function isConsentGiven(store: Store, vendor: string): boolean {
  // json_each turns the stored vendor list into rows, so one match in one record is enough. A null
  // expiry never runs out, and a consent that expires exactly now no longer counts.
  const sql = `SELECT 1 FROM standing_consents, json_each(vendors)
    WHERE json_each.value = ? AND (expires_at IS NULL OR expires_at > ?) LIMIT 1`;
  return store.get(sql, [vendor, store.now()]) !== undefined;
}
