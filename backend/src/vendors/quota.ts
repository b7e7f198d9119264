import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { onJobEnded } from "../jobs/end-job.ts";
import type { Store } from "../storage/store.ts";

type Quota = NonNullable<VendorReadiness["quota"]>;

/** A limit whose end the vendor didn't tell is believed this long. */
const BELIEVED_FOR_MS = 3_600_000;

/** What an agent was told about its vendor's limits. */
export function noteQuota(store: Store, vendor: string, quota: Quota): void {
  store.run("INSERT INTO vendor_quota VALUES (?, ?) ON CONFLICT DO UPDATE SET quota = excluded.quota", [
    vendor,
    JSON.stringify(quota),
  ]);
}

/** The limit that holds now. */
export function quotaOf(store: Store, vendor: string): Quota | undefined {
  const row = store.get<{ quota: string }>("SELECT quota FROM vendor_quota WHERE vendor = ?", [vendor]);
  if (!row) return undefined;
  const quota: Quota = JSON.parse(row.quota);
  const resetsAt = Date.parse(quota.resetsAt ?? "");
  const endsAt = Number.isNaN(resetsAt) ? Date.parse(quota.observedAt) + BELIEVED_FOR_MS : resetsAt;
  return endsAt > Date.parse(store.now()) ? quota : undefined;
}

/** An agent that could work proves that its vendor lets it. */
onJobEnded((store: Store, job: DispatchJob) => {
  if (job.status === "done") store.run("DELETE FROM vendor_quota WHERE vendor = ?", [job.vendor]);
});
