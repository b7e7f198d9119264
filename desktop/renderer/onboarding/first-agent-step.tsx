import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import type { VendorId } from "@zova/contracts/vendors/vendor-id";
import { fleetVendorIds } from "@zova/contracts/vendors/vendor-sets";
import { useState } from "react";
import { CopyButton } from "../controls/copy-button.tsx";
import { docsPage } from "../docs-site.ts";
import { VendorIcon } from "../vendors/vendor-icon.tsx";
import { vendorOnboardingStep } from "./onboarding-state.ts";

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

function AgentEntry({ vendor, row }: { vendor: VendorId; row: VendorReadiness | undefined }) {
  const { displayName, readiness } = VENDOR_REGISTRY[vendor];
  const commands = [
    ...(row?.installed ? [] : [{ kind: "install", title: "Install", command: readiness.installCommand }]),
    ...(row?.authenticated ? [] : [{ kind: "sign-in", title: "Sign in", command: readiness.loginCommand }]),
  ];
  return (
    <li className="connect-card">
      <VendorIcon vendor={vendor} size={18} />
      <div className="connect-card-copy">
        <h3>
          {displayName} <small>{detection(row)}</small>
        </h3>
        {row && <p>{vendorOnboardingStep(row).guidance}</p>}
        {commands.map(
          ({ kind, title, command }) =>
            command && (
              <div key={kind} className="command-line">
                <span>{title}</span>
                <code>{command}</code>
                <CopyButton text={command} aria-label={`Copy ${displayName} ${kind} command`} />
                {/\|\s*(sh|bash)\b/.test(command) && (
                  <small>Shell installer: download and inspect first, before running it.</small>
                )}
              </div>
            ),
        )}
      </div>
    </li>
  );
}

function detection(row: VendorReadiness | undefined): string {
  if (!row) return "Detection unavailable";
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
          event.preventDefault();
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
