import type { LaneStatus } from "./lane-status.ts";

/** What the vendor's last runs told of its usage limit, unless the lane's own chip says it or nothing is known. */
export function VendorQuotaLine({ lane: { known, state, quota } }: { lane: LaneStatus }) {
  if (!known || state === "exhausted" || quota.state === "unknown") return null;
  return (
    <small className="page-note" title={quota.sentence} data-quota={quota.state}>
      {quota.chip}
    </small>
  );
}
