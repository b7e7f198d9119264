import type { Store } from "./store.ts";

/** Every column that says until when something holds. */
const deadlines = [
  ["approvals", "expires_at"],
  ["approval_receipts", "expires_at"],
  ["job_tokens", "expires_at"],
  ["question_sets", "expires_at"],
  ["schedule_occurrences", "claim_expires_at"],
  ["standing_consents", "expires_at"],
] as const;

/** When the clock was set to another time, what was granted for ten minutes still has its ten minutes. */
export function moveDeadlines(store: Store, ms: number): void {
  for (const [table, column] of deadlines) {
    store.run(
      `UPDATE ${table} SET ${column} = strftime('%Y-%m-%dT%H:%M:%fZ', ${column}, ? || ' seconds') WHERE ${column} IS NOT NULL`,
      [ms / 1000],
    );
  }
}
