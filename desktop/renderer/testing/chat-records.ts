// Streams as a chat's desktop would hold them.
import type { StreamChunk } from "@zova/contracts/chat/stream-chunk";
import type { StreamQuery } from "../../shared/requests.ts";

/**
 * Builds lists of stream chunks from short tuples and answers a page's queries over them. `record`
 * turns tuples into numbered, timed chunks, `longConversation` feeds it a repeated turn, and
 * `answerStreams` cuts the window that a query asks for. Nothing is stored here, so the caller
 * keeps the list and passes it in again for each query. The cuts rely on the list standing in
 * rising `seq` order, which is how `record` makes it.
 */
export type Said = [kind: StreamChunk["kind"], content: string, detail?: StreamChunk["detail"]];

/**
 * A fixed start keeps the timestamps equal from run to run. The record with `seq` 1 stands at
 * 09:00:07, and the one with `seq` 10 at 09:01:10.
 */
const START = Date.parse("2026-05-04T09:00:00.000Z");

/** Numbers the records, a few seconds apart. */
export function record(said: readonly Said[], runId = "root", firstSeq = 1): StreamChunk[] {
  // The time follows from `seq`, not from the position, so a second batch with a higher `firstSeq`
  // also continues the clock. Without a detail the key is absent rather than undefined.
  return said.map(([kind, content, detail], position) => ({
    seq: firstSeq + position,
    kind,
    content,
    laneId: kind === "user.message" ? "zova-chat" : "claude-code",
    runId,
    taskId: "c1",
    timestamp: new Date(START + (firstSeq + position) * 7000).toISOString(),
    ...(detail && { detail }),
  }));
}

/**
 * With `latest` the tail is returned and `afterSeq` has no effect; otherwise the page starts just
 * after `afterSeq`. For 10,000 records and the default limit, `latest` gives 9701 to 10000, and
 * `afterSeq` 300 gives 301 to 600.
 */
export function answerStreams(records: readonly StreamChunk[], query: StreamQuery): StreamChunk[] {
  const { afterSeq = 0, limit = 300, latest } = query;
  return latest ? records.slice(-limit) : records.filter(({ seq }) => seq > afterSeq).slice(0, limit);
}

/**
 * The order matters to chat.tsx, which cuts after the eleventh entry, the long answer, and plays
 * the second request as live text. An entry added before that point moves the cut.
 */
export const CONVERSATION: readonly Said[] = [
  ["user.message", "[you] The settings page loses what I typed when I switch tabs. Can you find out why and mend it?"],
  ["output.message", "I'll look at how the page keeps its state first."],
  ["activity", "Read(settings-panel.tsx) started", { args: "desktop/renderer/settings/settings-panel.tsx" }],
  ["activity", "Read(settings-panel.tsx) completed", { result: "export function SettingsPanel() {\n  …\n}" }],
  ["activity", "mcp__zova__code_impact started", { args: '{"symbol":"useDraft"}' }],
  ["activity", "mcp__zova__code_impact completed", { result: "3 callers: SettingsPanel, ConnectionForm, NameField" }],
  ["activity", "Edit(use-draft.ts) started", { args: "desktop/renderer/settings/use-draft.ts" }],
  ["activity", "Edit(use-draft.ts) completed", { result: "1 replacement" }],
  ["activity", "Bash started", { args: "npx vitest run desktop/renderer/settings" }],
  ["activity", "Bash completed", { result: " ✓ settings-panel.test.ts (8 tests)\n\n Tests  8 passed (8)" }],
  [
    "output.message",
    `The draft lived in the tab that you left, so it went with it. It now belongs to the page and survives every switch.

### What changed
- \`use-draft.ts\` keeps the draft **per field**, not per mount
- the connection form asks before it throws a draft away

| Field | Before | Now |
| --- | --- | --- |
| Address | lost | kept |
| Token | lost | kept until you leave |

\`\`\`ts
const [draft, setDraft] = useDraft("connection", saved);
\`\`\`

See [the test](https://example.com/settings-panel.test.ts) for the switch that used to fail.`,
  ],
  ["user.message", "[you] Good. Now release it."],
  ["activity", "Bash started", { args: "npm run release" }],
  [
    "activity",
    "Bash failed",
    { args: "npm run release", result: "npm error code E401\nnpm error Incorrect or missing password." },
  ],
  ["activity", "ZOVA denied: publishing needs an approval"],
  ["activity", "mcp__zova__ship denied"],
  [
    "output.message",
    "The release stopped twice: the registry wants a **new sign-in**, and publishing waits for your approval. Sign in with `npm login`, then approve the gate in the rail.",
  ],
];

/** A conversation of many turns, for the tests of size. */
export function longConversation(length: number): StreamChunk[] {
  // Six records make one turn, and the length counts records, not turns: 10,000 give 1,666 whole
  // turns and four records more, ending at "Bash started".
  const turn: Said[] = [
    ["user.message", "[you] And the next one, please."],
    ["activity", "Read(notes.md) started"],
    ["activity", "Read(notes.md) completed"],
    ["activity", "Bash started", { args: "npm test" }],
    ["activity", "Bash completed", { result: "ok" }],
    [
      "output.message",
      "Done. It took **two steps**:\n\n1. I read the notes\n2. I ran the tests\n\nNothing else changed.",
    ],
  ];
  // The remainder stays between 0 and 5, so the lookup always finds an entry.
  return record(Array.from({ length }, (_, position) => turn[position % turn.length]!));
}
