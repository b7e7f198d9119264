/*
 * Gathers version, connection, runner, agents and system into labelled rows. The same rows feed
 * the view and the copy button, so the copied text says what the page shows, one "label: value"
 * per line.
 */
import type { DesktopState } from "../../shared/desktop-state.ts";
import { CopyButton } from "../controls/copy-button.tsx";
import { Rows } from "../controls/rows.tsx";

/** What somebody who helps will ask for. */
export function DebugFacts({ state }: { state: DesktopState }) {
  const rows = debugFacts(state, navigator.userAgent);
  return (
    <section className="debug-facts" aria-label="Debug information">
      <div className="page-line">
        <h3>Debug information</h3>
        <CopyButton text={rows.map(({ label, value }) => `${label}: ${value}`).join("\n")} />
      </div>
      <div data-selectable="">
        <Rows rows={rows} />
      </div>
    </section>
  );
}

function debugFacts(state: DesktopState, userAgent: string): { label: string; value: string }[] {
  const { settings, runnerStatus: runner, readiness } = state;
  // Offline, the detail from the brain's start comes first, and the last error stands in when
  // there is none.
  const brain = state.online ? "answers" : (state.brainBoot?.detail ?? state.lastError);
  // Readiness may not be there yet; it then counts as no agents and the row reads "none".
  const agents = (readiness ?? []).filter((row) => row.installed);
  // Parts of the runner that are empty are left out: without a note the value ends at "sandboxed"
  // or "not sandboxed". An installed agent of unknown version is listed with "?".
  return [
    { label: "ZOVA", value: state.appVersion },
    { label: "Brain", value: `${settings.apiBase} · ${brain}` },
    {
      label: "Runner",
      value: runner
        ? [runner.phase, runner.host, runner.sandboxed ? "sandboxed" : "not sandboxed", runner.note]
            .filter(Boolean)
            .join(" · ")
        : "not started",
    },
    { label: "Agents", value: agents.map((row) => `${row.vendor} ${row.cliVersion ?? "?"}`).join(", ") || "none" },
    { label: "Settings file", value: `${state.profilePath} · ${state.profileHealth}` },
    { label: "System", value: userAgent },
  ];
}
