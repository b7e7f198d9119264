// The frame's pieces against a scripted desktop, one by one: /testing/frame.html?show=palette&light
import type { VendorCapability } from "@zova/client/capability-preflight";
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import type { ReactNode } from "react";
import { createRoot } from "react-dom/client";
import "../theme/styles.ts";
import { Splitter } from "../controls/splitter.tsx";
import { StatusBar } from "../health/status-bar.tsx";
import { type JobStatusFacts, sessionStatus } from "../jobs/job-status.ts";
import { CommandPalette } from "../navigation/command-palette.tsx";
import { IconRail } from "../navigation/icon-rail.tsx";
import { railPaletteCommands } from "../navigation/rail-palette-commands.ts";
import { openShortcutSheet, ShortcutSheet } from "../navigation/shortcut-sheet.tsx";
import { RailCard } from "../notices/rail-card.tsx";
import { Onboarding } from "../onboarding/onboarding.tsx";
import { SettingsPanel } from "../settings/settings-panel.tsx";
import { SettingsProfileBanner } from "../settings/settings-profile-banner.tsx";
import { MissionAgentRows } from "../sidebar/mission-agent-rows.tsx";
import { SessionHoverCardRail, useSessionHoverCard } from "../sidebar/session-hover-card.tsx";
import { SessionRowCopy } from "../sidebar/session-row-copy.tsx";
import { useSidebarWidth } from "../sidebar/use-panel-width.ts";
import { DeskThemeProvider, useDeskThemeState } from "../theme/use-desk-theme.ts";
import { approval, job, onlineState, readiness } from "./desktop-fixtures.ts";
import { installFakeBridge } from "./fake-bridge.ts";

/**
 * Shows one piece of the window's frame, chosen by `show` in the address, with fixture data and
 * callbacks that mostly do nothing. The desk theme and the fake bridge are set up first, then the
 * last line looks up the piece in `PIECES` and renders what its function returns. Pieces that need
 * hooks are components of their own, such as `Settings` and `Sidebar`; the others are plain
 * elements. Several constants stand below the code that uses them, which works only because
 * nothing calls that code before the last line.
 */
const query = new URLSearchParams(location.search);
document.documentElement.dataset.deskTheme = query.has("light") ? "light" : "dark";
// Comes before the render, so that components find the bridge when they mount. No answers are
// added, so a request outside the bridge's own few is refused.
installFakeBridge();

const nothing = () => {};

/**
 * Functions rather than elements, so that only the chosen piece is built and only its side effects
 * happen. They are called directly and not rendered as components, so a hook may not be used in
 * them.
 */
const PIECES: Record<string, () => ReactNode> = {
  palette: () => (
    <CommandPalette
      open
      onClose={nothing}
      onOpenShortcuts={nothing}
      commands={[
        { id: "new", label: "New session", hint: "Ctrl+N", run: nothing },
        { id: "theme", label: "Switch to light desk", run: nothing },
        ...railPaletteCommands(nothing, true),
      ]}
    />
  ),
  // The sheet has to be mounted before it can be opened from outside, and this function runs
  // before React renders it. The 50 ms leave time for that. It runs once per page load, so a later
  // render doesn't open the sheet again.
  shortcuts: () => {
    setTimeout(openShortcutSheet, 50);
    return <ShortcutSheet />;
  },
  sidebar: () => <Sidebar />,
  // The column with its content at the end puts the bar at the bottom of the page, and so leaves
  // the room above it free.
  status: () => (
    <div style={{ display: "flex", flexDirection: "column", justifyContent: "flex-end", height: "100%" }}>
      <StatusBar
        state={onlineState({ approvals: [approval("a1"), approval("a2")], readiness: AGENTS })}
        collapsedNotices={[
          {
            id: "n",
            tone: "warning",
            text: "Agents are running without file isolation. Task permissions still apply.",
          },
        ]}
        onOpenControl={nothing}
        onOpenSettings={nothing}
        onNoticeAction={nothing}
        onRestoreNotice={nothing}
      />
    </div>
  ),
  settings: () => <Settings />,
  // The repair takes a second and then succeeds, long enough to see the banner while it waits.
  banner: () => (
    <div style={{ padding: 24 }}>
      <SettingsProfileBanner
        profile={{ profileHealth: "malformed", profilePath: "/home/ada/.zova/settings.json" }}
        onRepair={later}
      />
    </div>
  ),
  // Three agents in three conditions: ready, signed out and not installed. The "no-agent" piece
  // after it copies these rows and marks each as missing; its explicit undefined also removes the
  // login hint of codex.
  onboarding: () => onboarding(AGENTS),
  "no-agent": () =>
    onboarding(AGENTS.map((row) => ({ ...row, installed: false, authenticated: false, fixHint: undefined }))),
  // Null stands for readiness that isn't known, as opposed to a list in which no agent is ready.
  unavailable: () => onboarding(null),
};

/**
 * Has one vendor ready and one missing. Every save is rejected with a message about addresses, so
 * the panel's failure path can be seen without a backend.
 */
function Settings() {
  const vendors: VendorCapability[] = [
    {
      vendor: "codex",
      label: "Codex",
      detail: "Signed in",
      dispatchReady: true,
      auth: "authenticated",
      installed: true,
    },
    { vendor: "kiro", label: "Kiro", detail: "not found", dispatchReady: false, auth: "signed-out", installed: false },
  ];
  const state = onlineState();
  // A copy, because the fixture's `preflight` object is shared by all states; writing the vendors
  // into it would change the others.
  const preflight = { ...state.preflight, vendors };
  // The theme hook runs in this component and its value goes down through the provider, so the
  // panel below reads and changes the same theme state.
  return (
    <DeskThemeProvider value={useDeskThemeState()}>
      <div style={{ height: "100%", overflow: "auto" }}>
        <SettingsPanel
          state={{ ...state, preflight }}
          approveAll={{ disabled: false, onChange: nothing }}
          readinessRefreshing={false}
          readinessRefreshError={null}
          onShowOnboarding={nothing}
          onToggleTelemetry={nothing}
          onToggleAutoContinue={nothing}
          onOpenCrew={nothing}
          onPauseCommitment={later}
          onResumeCommitment={later}
          onRecheckReadiness={nothing}
          onSaveSettings={async () => Promise.reject(new Error("Only addresses of this machine are accepted."))}
        />
      </div>
    </DeskThemeProvider>
  );
}

const AGENTS = [
  readiness("claude-code"),
  readiness("codex", { authenticated: false, authState: "signed-out", fixHint: "codex login" }),
  readiness("cursor", { installed: false, authenticated: false, authState: "signed-out", detail: "not found" }),
];

/**
 * Running the first task resolves with a refusal and doesn't throw, which shows how the page
 * reports a reason. It uses no hooks itself, so `PIECES` can call it directly.
 */
const onboarding = (rows: VendorReadiness[] | null) => (
  <Onboarding
    readiness={rows}
    readinessMeta={{ state: "fresh", checkedAt: null, ageMs: 0, error: null }}
    telemetryEnabled
    telemetryWritable
    onToggleTelemetry={later}
    onRunFirstTask={async () => ({ ok: false, reason: "no-vendor-ready" })}
    onRecheck={later}
    recheckError={null}
    onDismiss={nothing}
  />
);

/**
 * Stands in for slow work: it resolves with nothing after one second and never rejects.
 */
const later = () => new Promise((resolve) => setTimeout(resolve, 1000));

function Sidebar() {
  // The panel's own range is 225 to 400, but the splitter below goes down to 52, the width of the
  // folded rail. The hook receives each width through `setWidth` and decides which one holds.
  const { width, expand, setWidth, splitterEvents } = useSidebarWidth(248, { min: 225, max: 400 });
  // Only exactly 52 counts as folded. The session rows then disappear, the hover cards are
  // disabled and the notice becomes compact.
  const folded = width === 52;
  // All three belong to chat c1, whose row stands above them. The queued job clears `startedAt`,
  // because the fixture would otherwise give it a start.
  const jobs = [
    job("j1", { chatId: "c1", currentActivity: "Running the tests of packages/core", startedAt: AGO(12) }),
    job("j2", { chatId: "c1", vendor: "claude-code", waitingApproval: true, startedAt: AGO(74) }),
    job("j3", { chatId: "c1", vendor: "kiro", status: "queued", createdAt: AGO(1), startedAt: null }),
  ];
  const state = onlineState({ dispatchJobs: jobs });
  return (
    <div style={{ display: "flex", height: "100%" }}>
      <SessionHoverCardRail disabled={folded} state={state}>
        <div className="sidebar" style={{ width, flex: "none", background: "var(--material-ground)" }}>
          <IconRail active="mission" pendingDecisions={3} crewActive fleet={[]} onNavigate={nothing} />
          {!folded && (
            <div style={{ padding: 8 }}>
              <SessionRow id="c1" title="Move the settings page to the new form kit" facts={{ runningJobs: 3 }} />
              <MissionAgentRows chatId="c1" jobs={jobs} onOpenJob={nothing} />
              <SessionRow id="c2" title="Why does the build fail?" facts={{ blockedApprovals: 2, openQuestions: 1 }} />
              <SessionRow id="c3" title="Release notes" facts={{ doneUnseen: 1 }} />
              <SessionRow id="c4" title="Old idea" facts={{ failedJobs: 1 }} />
              <SessionRow id="c5" title="Sketch" facts={{}} />
            </div>
          )}
          <div style={{ padding: 8 }}>
            <RailCard host compact={folded} onExpand={expand} candidates={NOTICES} />
          </div>
        </div>
      </SessionHoverCardRail>
      <div {...splitterEvents}>
        <Splitter label="Resize sidebar" value={width} min={52} max={400} sign={1} onChange={setWidth} />
      </div>
    </div>
  );
}

/**
 * Counted back from the present, so the ages on the page stay the same whenever it is opened: 12
 * gives a time 720,000 ms ago.
 */
const AGO = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();

const NOTICES = [
  {
    id: "update",
    priority: 1,
    createdAt: 0,
    // Keeps the notice valid for as long as the page is open.
    isValid: () => true,
    content: "ZOVA 0.2.0 is ready. It installs when you quit.",
  } as const,
];

/**
 * Calls the hover card hook, so it is rendered inside `SessionHoverCardRail`. The trigger's props
 * go on the button, and the record tells the card which session it is for.
 */
function SessionRow({ id, title, facts }: { id: string; title: string; facts: JobStatusFacts }) {
  const { trigger } = useSessionHoverCard();
  const record = { chatId: id, taskId: id, title, coordinate: "orbit-42", path: "/home/ada/work/orbit" };
  return (
    <button type="button" style={{ width: "100%", padding: "6px 8px" }} {...trigger(record)}>
      <SessionRowCopy title={title} status={sessionStatus(facts)}>
        <span>2h</span>
        <span>main</span>
      </SessionRowCopy>
    </button>
  );
}

// The name has to be a key of `PIECES`. Any other one throws here and the page stays blank; a
// missing one shows the palette.
createRoot(document.getElementById("root")!).render(PIECES[query.get("show") ?? "palette"]!());
