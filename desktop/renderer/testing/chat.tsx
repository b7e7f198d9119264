// The conversation against a scripted desktop: /testing/chat.html?show=running&light
import type { StreamChunk } from "@zova/contracts/chat/stream-chunk";
import { useEffect, useState } from "react";
import { createRoot } from "react-dom/client";
import "../theme/styles.ts";
import { ChatView, type ChatViewProps } from "../chat/chat-view.tsx";
import { appendLiveAssistant, appendLiveStatus, failureLines, type LiveLines } from "../chat/live-lines.ts";
import { ChatRow, type ChatRowProps } from "../sidebar/chat-row.tsx";
import { answerStreams, CONVERSATION, longConversation, record } from "./chat-records.ts";
import { measureChunks, measureRest, measureScrolling, measureTyping } from "./chat-speed.ts";
import { chat, readiness } from "./desktop-fixtures.ts";
import { installFakeBridge } from "./fake-bridge.ts";

/**
 * Mounts the real chat view, or a few sidebar rows, on a page whose desktop is scripted. The
 * address picks a scene; its records answer the stream queries through the fake bridge, while its
 * other members override the props that `Stage` passes to `ChatView`. `Stage` keeps the changing
 * parts in React state, and pushed events reach that state through `window.zova`. A test drives
 * the page through `window.stage`, whose functions `Stage` replaces once it is mounted and again
 * at each send. The bridge therefore has to be installed before the first render.
 */
interface Scene extends Partial<ChatViewProps> {
  records?: StreamChunk[];
}

const query = new URLSearchParams(location.search);
const nothing = () => {};
/**
 * Several scenes share these chunks. They take slices, which are new arrays, so one scene's cut
 * leaves the others whole.
 */
const settled = record(CONVERSATION);

/**
 * The whole table is built when the page loads, the long conversation too, whichever scene is
 * shown. Where a scene has both records and live lines, the records stop after eleven, so that
 * "Good. Now release it." appears once, as a live line, and not also as the twelfth record.
 */
const SCENES: Record<string, Scene> = {
  conversation: {
    records: settled,
    missionBudget: { status: "ready", summaryLabel: "2h 10m left of 2h 40m pool" },
    subagents: [
      { jobId: "j1", vendor: "codex", status: "running" },
      { jobId: "j2", vendor: "cursor", status: "failed" },
    ],
  },
  running: {
    records: settled.slice(0, 11),
    running: true,
    activeRootJobId: "root2",
    turnActivity: "Running the tests of packages/core",
    live: [
      { role: "user", text: "Good. Now release it." },
      { role: "status", text: "Read(package.json) started" },
      { role: "status", text: "Read(package.json) completed" },
      { role: "status", text: "Bash started", detail: { args: "npm run release" } },
      { role: "assistant", text: "I build the packages first, then I **ask for the gate**" },
    ],
  },
  empty: {},
  blocked: {
    records: settled.slice(0, 11),
    orchestratorReadinessIssue: {
      vendor: "claude-code",
      label: "Claude Code",
      blocking: true,
      detail: "The tool is installed, but nobody is signed in.",
      fixHint: "Run claude login in a terminal, then re-check.",
    },
    fallbackOrchestratorVendor: "codex",
  },
  failed: {
    records: settled.slice(0, 11),
    live: [
      { role: "user", text: "Good. Now release it." },
      { role: "status", text: "✗ A turn is already running for this chat." },
    ],
  },
  long: { records: longConversation(Number(query.get("records") ?? 10_000)) },
};

/**
 * Laid over the plain props of the row at the same position, so each entry names only what differs
 * from a quiet chat.
 */
const ROWS: Partial<ChatRowProps>[] = [
  {
    active: true,
    blockedApprovals: 2,
    blockedSince: { kind: "merge", createdAt: new Date(Date.now() - 12 * 60_000).toISOString() },
    stoppedJobs: 1,
  },
  { runningJobs: 3, sessionName: "calm-otter" },
  { jobStatus: "idle", coordinatorAttached: true },
  { sessionTree: { kind: "worktree", label: "orbit-2", path: "/work/orbit-2" } },
];

/**
 * Archiving only adds the title to local state, and the filter then drops the row. Positions are
 * counted after the filter, so the facts in `ROWS` belong to a place in the list and not to a
 * title.
 */
function Rows() {
  const [archived, setArchived] = useState<string[]>([]);
  const titles = ["Settings lose their draft", "Move to the new form kit", "Release notes", "Why is it slow?"];
  return (
    <div className="sidebar" style={{ width: 260, height: "100%", padding: 8, background: "var(--material-ground)" }}>
      {titles
        .filter((title) => !archived.includes(title))
        .map((title, position) => (
          <ChatRow
            key={title}
            chat={chat(title, { title })}
            active={false}
            runningJobs={0}
            blockedApprovals={0}
            blockedSince={null}
            openQuestions={0}
            stoppedJobs={0}
            sessionTree={null}
            sessionName={null}
            onSelect={nothing}
            onArchive={() => setArchived([...archived, title])}
            {...ROWS[position]}
          />
        ))}
    </div>
  );
}

// The mere presence of `light` counts, whatever its value; without it the desk is dark.
document.documentElement.dataset.deskTheme = query.has("light") ? "light" : "dark";
/**
 * An unknown name gives the empty scene instead of an error. "rows" ends up here too, but the last
 * line then renders `Rows`, which doesn't use the scene.
 */
const scene = SCENES[query.get("show") ?? "conversation"] ?? {};
const records = scene.records ?? [];
/**
 * Passing undefined lets the bridge take its default online state. Only stream queries get an
 * answer of their own here.
 */
const desktop = installFakeBridge(undefined, { streams: (query) => answerStreams(records, query) });

/** A test's hands on the scene. */
const stage = {
  records,
  record,
  // A placeholder until the effect in `Stage` puts the state setter here. Call it through `stage`
  // each time, because a reference taken earlier stays the placeholder.
  running: (_running: boolean): void => {},
  // Does nothing until the first message is sent; each send then installs the function that
  // settles that send.
  answerSend: (_accepted: boolean): void => {},
  sent: [] as string[],
  steered: [] as string[],
  // Each piece goes through the bridge as a delta, so the measured time includes the subscription
  // in `Stage` and React's render. It needs the mounted log, or the wait finds no element to read.
  measureChunks: () => measureChunks((text) => desktop.push("zova:assistant", { chatId: "c1", text, mode: "delta" })),
  measureRest,
  measureScrolling,
  measureTyping,
};
declare global {
  interface Window {
    stage: typeof stage;
  }
}
// The same object, not a copy, so what `Stage` assigns later is visible to the test.
window.stage = stage;

function Stage() {
  const [running, setRunning] = useState(scene.running ?? false);
  // The scene gives only the first value; from then on events and sends change the lines.
  const [live, setLive] = useState<LiveLines>(scene.live ?? []);
  const [vendor, setVendor] = useState("claude-code");
  const [model, setModel] = useState<string | null>(null);
  const [effort, setEffort] = useState<ChatViewProps["orchestratorEffort"]>("medium");
  const [title, setTitle] = useState("Settings lose their draft");
  // Subscribes once, because the dependency list is empty. The updates use the function form of
  // the setter for that reason: a captured `live` would stay the first one and each new piece
  // would replace the last.
  useEffect(() => {
    stage.running = setRunning;
    const ends = [
      window.zova.on("zova:assistant", ({ text, mode }) => setLive((live) => appendLiveAssistant(live, text, mode))),
      window.zova.on("zova:status", ({ line, detail }) => setLive((live) => appendLiveStatus(live, line, detail))),
    ];
    return () => {
      for (const end of ends) end();
    };
  }, []);

  // The order of the props matters. The scene is spread after the defaults so that it wins, and
  // `live` and `running` come after the scene, or its starting values would hide every later
  // change. Steering and stopping are offered only while a turn runs.
  return (
    <ChatView
      chat={chat("c1", { title })}
      liveTurnRootJobId={null}
      activeRootJobId={null}
      onLiveSettled={() => setLive(failureLines)}
      onSend={(text) => {
        stage.sent.push(text);
        // A new message starts a new list, so live lines of the turn before are dropped.
        setLive([{ role: "user", text }]);
        setRunning(true);
        // The promise stays pending until the test calls `stage.answerSend`, which gives it time
        // to look at the page while the message is on its way.
        return new Promise<boolean>((answer) => {
          stage.answerSend = (accepted) => {
            // Either answer ends the running state; accepted or refused goes to the view as the
            // promise's value.
            setRunning(false);
            answer(accepted);
          };
        });
      }}
      onSteerNow={running ? (text) => void stage.steered.push(text) : undefined}
      onStopTurn={running ? () => true : undefined}
      onRenameChat={setTitle}
      onOpenSubagent={nothing}
      onRecheckReadiness={nothing}
      onUseFallbackOrchestrator={nothing}
      orchestratorVendor={vendor}
      orchestratorEffort={effort}
      model={model}
      defaultModel={null}
      modelCatalog={{
        source: "registry",
        models: [
          { id: "opus", label: "Opus 5", efforts: ["low", "medium", "high"], defaultEffort: "high" },
          { id: "sonnet", label: "Sonnet 5", efforts: ["low", "medium"] },
        ],
      }}
      readiness={[readiness("claude-code"), readiness("codex", { authenticated: false, authState: "signed-out" })]}
      crewLanes={[{ vendor: "claude-code", costOrdinal: 0.9 }]}
      onSetOrchestratorVendor={setVendor}
      onSetModel={setModel}
      onSetOrchestratorEffort={setEffort}
      onConfigureAgents={nothing}
      {...scene}
      live={live}
      running={running}
    />
  );
}

createRoot(document.getElementById("root")!).render(query.get("show") === "rows" ? <Rows /> : <Stage />);
