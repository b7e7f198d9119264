import type { Store } from "./store.ts";

/** Every column whose distance from now decides something. */
const deadlines = [
  ["approvals", "expires_at"],
  ["approval_grants", "expires_at"],
  ["approval_receipts", "expires_at"],
  ["coordination_claims", "expires_at"],
  ["dispatch_jobs", "deadline_at"],
  ["job_tokens", "expires_at"],
  ["peer_messages", "expires_at"],
  ["question_sets", "expires_at"],
  ["runner_hosts", "last_seen_at"],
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
