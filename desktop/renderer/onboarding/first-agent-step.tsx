/*
 * Lists every fleet vendor with its commands, whether or not the readiness check returned a row
 * for it. The list comes from the vendor set and the rows are only looked up by id, so a missing
 * row leaves an entry without guidance instead of dropping the agent. Below the list stands a link
 * to the setup guide, if a documentation site is configured.
 */
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import type { VendorId } from "@zova/contracts/vendors/vendor-id";
import { fleetVendorIds, vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import { useState } from "react";
import { VendorIcon } from "../vendors/vendor-icon.tsx";
import { docsPage } from "./docs-site.ts";
import { vendorOnboardingStep } from "./onboarding-state.ts";
import { SetupCommands } from "./setup-commands.tsx";

/** Every agent with the commands that install it and sign it in. */
export function FirstAgentStep({ readiness }: { readiness: readonly VendorReadiness[] }) {
  return (
    <section className="first-agent" aria-label="Connect your first agent">
      <h3>Connect your first agent</h3>
      <p>Choose one agent. Run its install and sign-in commands in your terminal, then check again.</p>
      <ul>
        {fleetVendorIds().map((vendor) => (
          <AgentEntry key={vendor} vendor={vendor} row={readiness.find((one) => one.vendor === vendor)} />
        ))}
      </ul>
      <SetupGuide />
    </section>
  );
}

/**
 * Without a row both flags are false, so the commands are shown as for an agent that is neither
 * installed nor signed in.
 */
function AgentEntry({ vendor, row }: { vendor: VendorId; row: VendorReadiness | undefined }) {
  return (
    <li className="connect-card">
      <VendorIcon vendor={vendor} size={18} />
      <div className="connect-card-copy">
        <h3>
          {vendorLabel(vendor)} <small>{detection(row)}</small>
        </h3>
        {row && <p>{vendorOnboardingStep(row).guidance}</p>}
        <SetupCommands vendor={vendor} installed={row?.installed === true} signedIn={row?.authenticated === true} />
      </div>
    </li>
  );
}

function detection(row: VendorReadiness | undefined): string {
  if (!row) return "Detection unavailable";
  // Installation is tested before sign-in, so credentials without a CLI still read as "Not
  // installed".
  if (!row.installed) return "Not installed";
  return row.authenticated ? "Detected" : "Installed but not signed in";
}

function SetupGuide() {
  const [failed, setFailed] = useState(false);
  const page = docsPage("/agent-setup");
  if (!page) return null;
  return (
    <p>
      <a
        href={page}
        onClick={(event) => {
          // The link must not navigate the app's own window; the bridge is asked to open the page
          // instead.
          event.preventDefault();
          // A later success takes the error message away again.
          window.zova.terminal.openLink({ kind: "url", url: page }).then(
            () => setFailed(false),
            () => setFailed(true),
          );
        }}
      >
        Set up with your coding agent
      </a>
      {failed && <span role="alert"> Could not open the guide. Visit {page} in your browser.</span>}
    </p>
  );
}
