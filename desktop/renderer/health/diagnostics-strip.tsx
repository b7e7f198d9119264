/*
 * Renders the systems check as a collapsible strip, or as one starting line while the brain boots.
 * The components hold no state of their own: systemIssues turns the preflight into the issue list
 * and the two flags that choose the dot, the title and whether the details start open. The groups
 * for control plane, runner and crew then read the same preflight again, picking their
 * degradations by surface. A recheck is handed up through onRefresh, and its progress and failure
 * come back down as props.
 */
import type { VendorCapability } from "@zova/client/capability-preflight";
import type { ReactNode } from "react";
import type { DesktopState, Preflight } from "../../shared/desktop-state.ts";
import { Badge } from "../controls/badge.tsx";
import { ChevronGlyph } from "../controls/icons.tsx";
import { RecheckProviders } from "../vendors/recheck-providers.tsx";
import { StatusDot } from "./session-status-pill.tsx";
import { BRAIN_STARTING_NOTE, brainStartingText, capabilityChip, systemIssues } from "./system-health.ts";
import "./diagnostics-strip.css";

export interface DiagnosticsStripProps {
  state: DesktopState;
  /** What the runner itself says of its trouble. */
  runnerDetail?: string;
  onRefresh: () => void;
  refreshing: boolean;
  refreshError: string | null;
}

/** The whole systems check: control plane, runner and crew. */
export function DiagnosticsStrip(props: DiagnosticsStripProps) {
  const { state, runnerDetail, onRefresh, refreshing, refreshError } = props;
  const { preflight, readinessMeta: meta } = state;
  // The preflight's boot record wins over the one on the state; either is enough for the starting
  // line.
  const boot = preflight.brainBoot ?? state.brainBoot;
  // A boot record alone doesn't hide the check: once the state is online or the brain's health is
  // ok, the full strip shows even if the record is still there.
  if (boot && !state.online && preflight.brainHealth.state !== "ok") {
    return (
      <section className="diagnostics" aria-label="ZOVA doctor">
        <p role="status" className="diagnostics-starting">
          <strong>{brainStartingText(boot.elapsedMs)}</strong> {BRAIN_STARTING_NOTE}
        </p>
      </section>
    );
  }

  // Degradations of severity "info" are already left out of issues, so a mere hint neither opens
  // the details nor changes the dot.
  const { issues, core, checking } = systemIssues(preflight, meta);
  return (
    <section className="diagnostics" aria-label="ZOVA doctor">
      <details open={issues.length > 0}>
        <summary>
          <StatusDot tone={core ? "bad" : issues.length > 0 ? "warn" : "ok"} />
          {stripTitle(issues.length, core, checking)}
          <ChevronGlyph size={12} />
        </summary>
        <ControlPlane preflight={preflight} />
        <Runner preflight={preflight} detail={runnerDetail} />
        <Crew preflight={preflight} checking={checking} />
      </details>
      <RecheckProviders
        meta={meta}
        checking={refreshing}
        fault={refreshError}
        note="Re-runs local provider checks without exposing credentials."
        onRecheck={onRefresh}
      />
    </section>
  );
}

function stripTitle(issues: number, core: boolean, checking: boolean): string {
  // A first check hides the count of vendor issues, which may still change, but not a fault at the
  // core.
  if (checking && !core) return "Systems · checking agents…";
  if (issues === 0) return "Systems ready";
  // One vendor issue gives "Systems · 1 needs setup", two issues with the runner among them
  // "Systems · 2 need attention".
  return `Systems · ${issues} need${issues === 1 ? "s" : ""} ${core ? "attention" : "setup"}`;
}

function ControlPlane({ preflight }: { preflight: Preflight }) {
  const { brainHealth, brainBoot } = preflight;
  const trouble = preflight.degradations.find(({ surface }) => surface === "brain");
  // Stays empty without a boot record, so the title falls back to "offline"; 4400 ms reads
  // "starting · 4s".
  const starting = brainBoot && `starting · ${Math.round(brainBoot.elapsedMs / 1000)}s`;
  return (
    <Group title={`Control plane ${brainHealth.state === "ok" ? "ready" : (starting ?? "offline")}`}>
      <p>{trouble?.reason ?? "The local control plane is responding."}</p>
      <p>{trouble?.nextAction ?? "Ready to coordinate agent work."}</p>
    </Group>
  );
}

function Runner({ preflight, detail }: { preflight: Preflight; detail?: string }) {
  const { runnerHealth } = preflight;
  const live = runnerHealth.state === "live";
  const trouble = preflight.degradations.find(({ surface }) => surface === "runner");
  const reason = detail ?? trouble?.reason ?? runnerHealth.detail;
  // A runner that isn't live and has no degradation repeats its health detail here; the comparison
  // below then drops the second paragraph if the reason is the same text.
  const next = trouble?.nextAction ?? (live ? "Ready to execute durable work." : runnerHealth.detail);
  return (
    <Group title={`Runner ${live ? "ready" : "needs attention"}`}>
      <p>{reason}</p>
      {next !== reason && <p>{next}</p>}
    </Group>
  );
}

function Crew({ preflight, checking }: { preflight: Preflight; checking: boolean }) {
  if (checking) {
    return (
      <Group title="Crew checking…">
        <p>
          <strong>Checking your agents</strong>
        </p>
        <p>Running each vendor CLI's own install and sign-in check.</p>
        <p>This takes a few seconds and never blocks the rest of ZOVA.</p>
      </Group>
    );
  }
  // Comes after the checking case on purpose: a first check has the same "unavailable" source, and
  // would otherwise be told as a failure.
  if (preflight.readiness.source === "unavailable") {
    return (
      <Group title="Crew unavailable">
        <p>
          <strong>Crew check unavailable</strong>
        </p>
        <p>Open Settings → Status and check providers again.</p>
      </Group>
    );
  }
  const ready = preflight.vendors.filter((vendor) => vendor.dispatchReady).length;
  // Counts warnings, not vendors: two warnings on one vendor give 2, and other severities add
  // nothing.
  const setup = preflight.degradations.filter((one) => one.surface === "vendor" && one.severity === "warning").length;
  return (
    <Group title={`Crew ${ready} ready${setup > 0 ? ` · ${setup} needs setup` : ""}`}>
      {preflight.vendors.map((vendor) => (
        <div key={vendor.vendor} className="diagnostics-vendor">
          <strong>{vendor.label}</strong>
          <Badge tone={vendor.dispatchReady ? "ready" : "neutral"}>{capabilityChip(vendor)}</Badge>
          <p>{vendor.detail}</p>
          <p>{vendorNextAction(vendor, preflight)}</p>
        </div>
      ))}
    </Group>
  );
}

function vendorNextAction({ vendor, dispatchReady, authMethod }: VendorCapability, preflight: Preflight) {
  const trouble = preflight.degradations.find((one) => one.vendor === vendor);
  // A degradation's advice goes first even for a vendor that can dispatch; one that can't and has
  // no degradation gets no text.
  if (trouble || !dispatchReady) return trouble?.nextAction;
  // A missing auth method is taken as the vendor's own login.
  const login = !authMethod || authMethod === "vendor-login";
  return `Ready to dispatch through the ${login ? "vendor login" : "selected API-key provider"}.`;
}

function Group({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div className="diagnostics-group">
      <h3>{title}</h3>
      {children}
    </div>
  );
}
