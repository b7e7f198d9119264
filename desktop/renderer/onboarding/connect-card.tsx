/*
 * Draws one agent's onboarding step as a list item: a badge, the guidance and, while it still has
 * to be installed or signed in, the commands for that.
 */
import { isVendorId } from "@zova/contracts/vendors/vendor-id";
import { Badge } from "../controls/badge.tsx";
import { VendorIcon } from "../vendors/vendor-icon.tsx";
import type { OnboardingVendorStep } from "./onboarding-state.ts";
import { SetupCommands } from "./setup-commands.tsx";

/** How far one agent is, and what to do next. */
export function ConnectCard({ step: vendor }: { step: OnboardingVendorStep }) {
  // The prop is renamed to `vendor` so that its own `step` field can be taken out here;
  // `vendor.vendor` is the id.
  const { label, step, guidance, roleScope } = vendor;
  return (
    <li className="connect-card" data-step={step}>
      <VendorIcon vendor={vendor.vendor} size={18} />
      <div className="connect-card-copy">
        <h3>
          {label} <StepBadge {...vendor} />
        </h3>
        <p>{guidance}</p>
        {roleScope.scoped && <small>{roleScope.summary}</small>}
        {(step === "install" || step === "login") && isVendorId(vendor.vendor) && (
          <SetupCommands vendor={vendor.vendor} installed={step !== "install"} signedIn={false} />
        )}
      </div>
    </li>
  );
}

function StepBadge({ step, roleScope }: OnboardingVendorStep) {
  // An agent that couldn't be checked shows "Set up" too. A ready one that takes no unplanned work
  // is "Role-scoped", not "Ready".
  if (step !== "ready") return <Badge>Set up</Badge>;
  return roleScope.takesUnplannedWork ? (
    <Badge tone="ready" title={roleScope.summary}>
      Ready
    </Badge>
  ) : (
    <Badge title={roleScope.summary}>Role-scoped</Badge>
  );
}
