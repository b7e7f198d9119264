import { Badge } from "../controls/badge.tsx";
import { CopyButton } from "../controls/copy-button.tsx";
import { VendorIcon } from "../vendors/vendor-icon.tsx";
import type { OnboardingVendorStep } from "./onboarding-state.ts";

/** How far one agent is, and what to do next. */
export function ConnectCard({ step: vendor }: { step: OnboardingVendorStep }) {
  const { label, step, guidance, fixHint, roleScope } = vendor;
  return (
    <li className="connect-card" data-step={step}>
      <VendorIcon vendor={vendor.vendor} size={18} />
      <div className="connect-card-copy">
        <h3>
          {label} <StepBadge {...vendor} />
        </h3>
        <p>{guidance}</p>
        {roleScope.scoped && <small>{roleScope.summary}</small>}
        {fixHint && (
          <div className="command-line">
            <code>{fixHint}</code>
            <CopyButton text={fixHint} title="Copy setup command" aria-label={`Copy setup command for ${label}`} />
          </div>
        )}
      </div>
    </li>
  );
}

function StepBadge({ step, roleScope }: OnboardingVendorStep) {
  if (step !== "ready") return <Badge tone="warn">Set up</Badge>;
  return roleScope.takesUnplannedWork ? (
    <Badge tone="accent" variant="outline" title={roleScope.summary}>
      Ready
    </Badge>
  ) : (
    <Badge title={roleScope.summary}>Role-scoped</Badge>
  );
}
