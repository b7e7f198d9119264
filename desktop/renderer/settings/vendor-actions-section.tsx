/*
 * Lists the ready vendor commands that have a gate or less than clean parity, folded away under a
 * count. Commands without such limits are left out, and with none left the section disappears.
 */
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import { buildVendorActionMenu } from "@zova/contracts/vendors/vendor-action-menu";
import { Badge } from "../controls/badge.tsx";

/**
 * Caps the rows only. The heading counts them all, so 11 limited commands show "11" above 8 rows.
 */
const SHOWN = 8;

/** The vendors' own commands that ZOVA gives only within limits. */
export function VendorActionsSection({ readiness }: { readiness: readonly VendorReadiness[] | null }) {
  const limited = buildVendorActionMenu({ readiness }).filter(
    ({ ready, gate, parity }) => ready && (gate !== "none" || parity !== "clean"),
  );
  if (limited.length === 0) return null;
  return (
    <details className="vendor-actions">
      <summary>
        Advanced commands <strong>{limited.length}</strong>
      </summary>
      <ul>
        {limited.slice(0, SHOWN).map(({ vendor, actionId, command, vendorLabel, chip, note, label }) => (
          <li key={`${vendor}:${actionId}`} title={note ?? label}>
            <code>/{command}</code> <small>{vendorLabel}</small>
            <Badge tone={/⚠|limited/.test(chip) ? "warn" : "neutral"}>{chip}</Badge>
          </li>
        ))}
      </ul>
    </details>
  );
}
