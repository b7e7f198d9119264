/*
 * Turns a chat's messages into the items that the conversation shows. Live lines that the history
 * already holds are dropped first; the rest is split into turns, and each turn yields its work and
 * its last answer. Settled turns, single turns, user messages and work are each wrapped in
 * keptByMembers, so unchanged entries give back the same objects and needn't be drawn again. This
 * rests on callers passing on the same message objects while nothing in them changes.
 */
import type { ToolCallDetail } from "@zova/contracts/chat/stream-chunk";
import type { ChatMessage } from "./chat-history.ts";
import { keptByMembers } from "./kept-by-members.ts";

/** What the conversation shows: each turn is the operator's message, the work done for it, and the answer. */
export type TranscriptItem = MessageItem | WorkItem;

export interface MessageItem {
  kind: "message";
  role: "user" | "assistant";
  text: string;
  /**
   * Absent while the message is live; isLive goes by this alone.
   */
  seq?: number;
  live: boolean;
  /** The settled answer of a turn. */
  finalSummary: boolean;
}

export interface WorkItem {
  kind: "work";
  phases: string[];
  activities: TranscriptActivity[];
  phaseNotes: string[];
  duration: string;
  live: boolean;
  needsAttention: boolean;
}

export interface TranscriptActivity {
  text: string;
  /** The whole status, where `text` leaves something out. */
  fullText?: string;
  /** How many equal lines in a row it stands for. */
  count: number;
  needsAttention: boolean;
  live: boolean;
  detail?: ToolCallDetail;
}

const ACTIVITY_LENGTH = 180;
const NOTE_LENGTH = 220;
/**
 * The signs count only at the start of the text, the words anywhere in it, but whole: "unblocked"
 * doesn't match.
 */
const ATTENTION = /^[✗×]|\b(blocked|failed|denied|missing environment variable|not ready)\b/i;

/** What the orchestrator tells of its own run, and echoes of the operator. */
const INTERNAL_ECHOES = [
  /^\[you\] /,
  /^\[contract\.single\]\s/i,
  /^\[task\.(started|completed)\]\s+(claude|codex) (session|turn) (started|completed)$/i,
];

/**
 * The first match wins, so the order is a ranking: "update tests" is Edited, not Verified. Whole
 * words are needed, so "reading" isn't Explored.
 */
const PHASES: readonly [phase: string, words: RegExp][] = [
  ["Dispatched", /\b(dispatch|delegate|crew|subagent|worker)\b/i],
  ["Edited", /\b(edit|write|patch|apply_patch|create file|created file|update|updated)\b/i],
  ["Verified", /\b(tests?|checks?|build|lint|typecheck|verify|verified)\b/i],
  ["Reviewed", /\b(approval|gate|review|attest)\b/i],
  ["Explored", /\b(read|search|find|query|context|impact|list|inspect)\b/i],
];

export function buildChatTranscript(chat: {
  history: readonly ChatMessage[];
  live: readonly ChatMessage[];
  running: boolean;
}): TranscriptItem[] {
  const live = withoutSettledLiveDuplicates(chat.history, chat.live, chat.running);
  // The last turn may still grow; those before it are done.
  const lastTurn = Math.max(0, chat.history.findLastIndex(startsTurn));
  return [
    ...projectSettledTurns(chat.history.slice(0, lastTurn)),
    ...projectTurns([...chat.history.slice(lastTurn), ...live]),
  ];
}

/**
 * A user message closes the turn before it, becomes an item of its own, and the next turn begins
 * after it. A continuation line is itself the first entry of its turn. Entries ahead of the first
 * start form a turn too.
 */
function projectTurns(entries: readonly ChatMessage[]): TranscriptItem[] {
  const items: TranscriptItem[] = [];
  let turnStart = 0;
  entries.forEach((entry, index) => {
    if (!startsTurn(entry)) return;
    items.push(...projectTurn(entries.slice(turnStart, index)));
    if (isUser(entry)) items.push(...userItem([entry]));
    turnStart = isUser(entry) ? index + 1 : index;
  });
  // No start follows the last turn, so it is closed here.
  items.push(...projectTurn(entries.slice(turnStart)));
  return items;
}

/** ZOVA also begins turns by itself: the answer before them stays an answer. */
function startsTurn(entry: ChatMessage): boolean {
  return isUser(entry) || (entry.role === "status" && entry.text.startsWith("[continuation]"));
}

const projectSettledTurns = keptByMembers(projectTurns);

/** After a turn, the stream catches up with its live lines: each settled line hides one live twin. */
export function withoutSettledLiveDuplicates(
  history: readonly ChatMessage[],
  live: readonly ChatMessage[],
  running: boolean,
): readonly ChatMessage[] {
  const [first] = live;
  // While the turn runs, all live lines stay. Later they can be matched only if they begin with
  // the operator's message, which finds their turn in the history.
  if (running || first?.role !== "user") return live;
  const sent = entrySignature(first);
  // The latest equal message is taken, as the same words may have been sent before. If there is
  // none, the history lacks the turn and the live lines stay.
  const turnStart = history.findLastIndex((entry) => isUser(entry) && entrySignature(entry) === sent);
  if (turnStart === -1) return live;

  // Counts equal lines rather than just noting them, so that repeated lines are matched one by
  // one.
  const settled = new Map<string, number>();
  for (const entry of history.slice(turnStart)) {
    const signature = entrySignature(entry);
    settled.set(signature, (settled.get(signature) ?? 0) + 1);
  }
  // With one settled twin and two equal live lines, the first finds 1 and is hidden, the second
  // finds 0 and stays.
  return live.filter((entry) => {
    const signature = entrySignature(entry);
    const twins = settled.get(signature) ?? 0;
    settled.set(signature, twins - 1);
    return twins <= 0;
  });
}

/** One turn's entries without the operator's: its work, then its answer. */
export const projectTurn = keptByMembers((entries: readonly ChatMessage[]): TranscriptItem[] => {
  const statuses = entries.filter((entry) => entry.role === "status" && !isInternalStatusEcho(entry));
  const answers = entries.filter((entry) => entry.role === "assistant" && entry.text.trim());
  // pop takes the final answer out of the list, so what remains are the notes. It has to run
  // before the work is built.
  const final = answers.pop();
  return [...projectWork([...statuses, ...answers]), ...(final ? [answerItem(final)] : [])];
});

/**
 * Takes a list of one, because keptByMembers remembers by the entries of a list.
 */
const userItem = keptByMembers(([entry]: readonly ChatMessage[]): MessageItem[] => {
  const { text, seq } = entry!;
  return [{ kind: "message", role: "user", text, seq, live: isLive(entry!), finalSummary: false }];
});

function answerItem(entry: ChatMessage): MessageItem {
  const live = isLive(entry);
  return { kind: "message", role: "assistant", text: entry.text, seq: entry.seq, live, finalSummary: !live };
}

/** Remembered, so that an answer streaming in below leaves the work as it is. */
const projectWork = keptByMembers((entries: readonly ChatMessage[]): WorkItem[] => {
  if (entries.length === 0) return [];
  const statuses = entries.filter((entry) => entry.role === "status");
  const notes = entries.filter((entry) => entry.role === "assistant");
  const activities = projectActivities(statuses);
  // The phases come from the statuses, and from the notes only when there are none. Each is named
  // once, in the order of its first line.
  return [
    {
      kind: "work",
      phases: [...new Set((statuses.length > 0 ? statuses : notes).map(({ text }) => transcriptPhase(text)))],
      activities,
      phaseNotes: notes.map(({ text }) => concise(text, NOTE_LENGTH)).filter(Boolean),
      duration: elapsedLabel(entries),
      live: entries.some(isLive),
      needsAttention: activities.some((activity) => activity.needsAttention),
    },
  ];
});

function projectActivities(statuses: readonly ChatMessage[]): TranscriptActivity[] {
  const activities: TranscriptActivity[] = [];
  for (const entry of statuses) {
    // Only the first line counts: a status that begins with a line break gives an empty text and
    // is skipped.
    const text = concise(entry.text, ACTIVITY_LENGTH);
    if (!text) continue;
    // Tests the whole status, so a failure told on a later line or beyond the cut is still
    // noticed.
    const needsAttention = ATTENTION.test(entry.text);
    const last = activities.at(-1);
    // Compares with the last activity only, so equal lines that others part stay separate.
    if (
      last?.text === text &&
      last.needsAttention === needsAttention &&
      detailSignature(last.detail) === detailSignature(entry.detail)
    ) {
      // The activity was made in this call, so changing it in place touches no message. It keeps
      // the detail and full text of its first line.
      last.count++;
      last.live ||= isLive(entry);
      continue;
    }
    activities.push({
      text,
      ...(text !== entry.text.trim() && { fullText: entry.text }),
      count: 1,
      needsAttention,
      live: isLive(entry),
      ...(entry.detail && { detail: entry.detail }),
    });
  }
  return activities;
}

export function isInternalStatusEcho({ role, text }: ChatMessage): boolean {
  const line = text.trim();
  return role === "status" && line.startsWith("[") && INTERNAL_ECHOES.some((echo) => echo.test(line));
}

export function transcriptPhase(text: string): string {
  return PHASES.find(([, words]) => words.test(text))?.[0] ?? "Worked";
}

/** The first line, cut to the limit. */
export function concise(text: string, limit: number): string {
  const line = text.split(/\r?\n/, 1)[0]!.trim();
  return line.length > limit ? `${line.slice(0, limit - 1)}…` : line;
}

/** How long the entries took, as far as their times tell. */
export function elapsedLabel(entries: readonly ChatMessage[]): string {
  // A missing or unreadable time parses to NaN and is left out.
  const times = entries.map(({ timestamp }) => Date.parse(timestamp ?? "")).filter((time) => !Number.isNaN(time));
  if (times.length < 2) return "this turn";
  // Latest minus earliest, whatever the order of the entries. reduce without a start value needs
  // the check for two times above.
  const span = times.reduce((latest, time) => Math.max(latest, time)) - times.reduce((a, b) => Math.min(a, b));
  const seconds = Math.round(span / 1000);
  if (seconds < 1) return "under a second";
  if (seconds < 60) return `${seconds}s`;
  // 187 seconds give "3m 7s"; 180 leave no rest and give "3m".
  const rest = seconds % 60;
  return `${Math.floor(seconds / 60)}m${rest ? ` ${rest}s` : ""}`;
}

/**
 * The zero character keeps role and text apart. Outer blanks are ignored, so a live line still
 * matches its settled twin if only these differ.
 */
export function entrySignature({ role, text }: ChatMessage): string {
  return `${role}\0${text.trim()}`;
}

/**
 * No detail gives an empty string, while a detail without args and result still gives the
 * separator, so the two differ.
 */
export function detailSignature(detail: ToolCallDetail | undefined): string {
  return detail ? `${detail.args ?? ""}\0${detail.result ?? ""}` : "";
}

function isUser(entry: ChatMessage): boolean {
  return entry.role === "user";
}

function isLive(entry: ChatMessage): boolean {
  return entry.seq === undefined;
}
