/*
 * Turns the activities of a transcript into cards, one for each notice and one for each tool call
 * or run of equal calls. Every line is parsed and goes either to a notice card or to the pairing,
 * where a start opens a draft and a later outcome of the same tool closes the oldest one still
 * open. The drafts are mutable and shared between the output list and a map of open calls, so an
 * outcome changes the card in the place where its call started. When the last line is read, equal
 * neighbours are merged, and then keys are given and echoes removed. Text is bounded on the way
 * in, with flags that tell the reader about the cuts.
 */
import { parseJson } from "@zova/client/parse-json";
import type { ToolCallDetail } from "@zova/contracts/chat/stream-chunk";
import { goalOf } from "@zova/contracts/jobs/goal-of";
import type { TranscriptActivity } from "./chat-transcript.ts";
import { clamp } from "./clamp.ts";
import { type LifecycleLine, type LifecyclePhase, type NoticeLine, parseLine } from "./ledger-line.ts";
import { describeTool, type ToolIcon } from "./tool-names.ts";

/** A tool call from its start to its outcome, or a notice. */
export interface ToolCard {
  /**
   * Starts with the card's position in the finished list, so two cards with the same tool or title
   * still differ.
   */
  key: string;
  title: string;
  status: CardStatus;
  /** How many equal calls or lines it stands for. */
  repeat: number;
  /** Lines of the ledger. */
  detail: string[];
  detailTruncated: boolean;
  icon: ToolIcon;
  live: boolean;
  needsAttention: boolean;
  tool?: string;
  summary?: string;
  /** Why it failed or was refused. */
  reason?: string;
  /** How ZOVA decided on it. */
  governance?: string;
  args?: string;
  argsTruncated?: boolean;
  output?: string;
  /** Its start was dropped. */
  outputTruncated?: boolean;
}

export type CardStatus = "pending" | "ok" | "failed" | "denied" | "note";

/** A card while it's built; `pending` counts its calls that haven't ended. */
interface Draft extends Omit<ToolCard, "key"> {
  /**
   * Equals `repeat` while the calls run and is 0 for ended calls and notices. A partial outcome
   * must lower both together.
   */
  pending: number;
}

const APPROVED = "Approved by ZOVA governance";
const DENIED = "Denied by ZOVA governance";
const TITLE_LENGTH = 96;
const SUMMARY_LENGTH = 64;
const DETAIL_LINES = 40;
/**
 * Checked before a line is added, so the last line may carry the total past it.
 */
const DETAIL_LENGTH = 8000;
const LINE_LENGTH = 2000;
const ARGS_LENGTH = 2048;
const OUTPUT_LENGTH = 8192;

const MILESTONES = new Map([
  ["contract.failed", "Dispatch contract failed"],
  ["contract.retry", "Dispatch contract retried"],
  ["contract.crew", "Crew contract verified"],
  ["contract.single", "Dispatch contract"],
  ["task.started", "Session started"],
  ["task.completed", "Session completed"],
  ["task.blocked", "Blocked"],
  ["task.progress", "Progress"],
  ["approval.requested", "Approval requested"],
  ["approval.resolved", "Approval resolved"],
  ["question.asked", "Question asked"],
  ["gate.opened", "Gate opened"],
  ["gate.closed", "Gate closed"],
  ["continuation", "Continued"],
]);

/**
 * endCalls reads this for completed, failed and denied. The Record type asks for the other phases
 * too, whose status addLifecycle passes itself.
 */
const OUTCOMES: Readonly<Record<LifecyclePhase, CardStatus>> = {
  started: "pending",
  progress: "pending",
  approved: "note",
  completed: "ok",
  failed: "failed",
  denied: "denied",
};

/** Pairs the start of each tool call with its outcome, so that a call is one card. */
export function buildToolCards(activities: readonly TranscriptActivity[]): ToolCard[] {
  const cards: Draft[] = [];
  /** By tool: its cards with calls that haven't ended, the oldest first. */
  const open = new Map<string, Draft[]>();
  for (const activity of activities) {
    if (!activity.text.trim()) continue;
    const line = parseLine(activity.text);
    if (line.kind === "notice") cards.push(noticeCard(line, activity));
    else addLifecycle(cards, open, line, activity);
  }
  // Merging has to wait until the loop is over: it folds drafts into each other, and a later
  // outcome could still reach a folded one through `open`. Keys come after it, since it shifts
  // positions.
  return mergeAdjacent(cards).map(({ pending, ...card }, position) => ({
    ...card,
    key: `${position}:${card.tool ?? card.title}`,
    detail: withoutLifecycleEcho(card),
  }));
}

/** How many calls went wrong, with a label when any did. */
export function toolCardProblems(cards: readonly ToolCard[]): { failed: number; denied: number; label?: string } {
  // Adds up `repeat`, not cards: one failed card that stands for three calls counts as 3.
  const sum = (status: CardStatus) =>
    cards.reduce((total, card) => total + (card.status === status ? card.repeat : 0), 0);
  const failed = sum("failed");
  const denied = sum("denied");
  // A count of 0 is falsy and is filtered out, so 2 failed and 0 denied give "2 failed" without a
  // separator.
  const label = [failed && `${failed} failed`, denied && `${denied} denied`].filter(Boolean).join(" · ");
  return { failed, denied, ...(label && { label }) };
}

function noticeCard(line: NoticeLine, activity: TranscriptActivity): Draft {
  const { milestone, body, reason, tool } = line;
  // A line that parses as a mere note but is flagged for attention is shown as failed.
  const status = line.status === "note" && activity.needsAttention ? "failed" : line.status;
  const title = milestone ? (MILESTONES.get(milestone) ?? clamp(milestone, TITLE_LENGTH)) : clamp(body, TITLE_LENGTH);
  const lines = detailOf(activity);
  // Drops the single line when title or reason already says it. If clamp shortens a long body,
  // title and body differ and the detail keeps the full text.
  const onlyRepeatsCard = lines.detail.length <= 1 && (reason === body || (!milestone && title === body));
  const card: Draft = {
    ...cardOf(activity, status, tool),
    ...(onlyRepeatsCard ? { detail: [], detailTruncated: false } : lines),
    title: title || "Activity",
    icon: isProblem(status) ? "gate" : iconOf(status, tool),
    ...(milestone && !isProblem(status) && { summary: clamp(body, SUMMARY_LENGTH) }),
    ...(reason && { reason }),
  };
  return capture(card, activity.detail);
}

function addLifecycle(cards: Draft[], open: Map<string, Draft[]>, line: LifecycleLine, activity: TranscriptActivity) {
  const { tool, phase } = line;
  // This is the array that the map holds, and endCalls shifts ended cards off it in place. For a
  // tool with no entry, the new empty array belongs to no one and can be thrown away.
  const calls = open.get(tool) ?? [];
  const [oldest] = calls;

  // Progress without an open call opens one too, so that a call whose start isn't in the
  // activities still gets a card that an outcome can close.
  if (phase === "started" || (phase === "progress" && !oldest)) {
    const card = callCard(line, activity, "pending");
    card.pending = card.repeat;
    cards.push(card);
    open.set(tool, [...calls, card]);
  } else if (phase === "progress" || (phase === "approved" && oldest)) {
    // The line doesn't say which of several open calls it means, so the oldest gets it. Its
    // presence is certain here: progress without one went to the first branch, and approval is
    // tested for it.
    oldest!.live ||= activity.live;
    if (phase === "approved") oldest!.governance = APPROVED;
    capture(oldest!, activity.detail);
  } else if (phase === "approved") {
    // Nothing is open to carry the approval, so it becomes a note. It isn't put in `open`, and a
    // start that follows gets a card of its own.
    cards.push({ ...callCard(line, activity, "note"), governance: APPROVED });
  } else {
    // Must run before endCalls, which may push a card and so hide the refusal. When the line has
    // its own reason, takeRefusal isn't called and the refusal keeps its card.
    const reason = line.reason ?? (phase === "denied" ? takeRefusal(cards) : undefined);
    endCalls(cards, calls, { ...line, reason }, activity);
  }
}

/** Gives the outcome to the calls that it ends, the oldest first; what is left over becomes a card of its own. */
function endCalls(cards: Draft[], calls: Draft[], line: LifecycleLine, activity: TranscriptActivity) {
  let left = activity.count;
  while (left > 0 && calls[0]) {
    const card = calls[0];
    const ended = callCard(line, activity, OUTCOMES[line.phase]);
    const detail = appendDetail(card, ended);
    if (left < card.pending) {
      card.pending -= left;
      card.repeat -= left;
      const { title, summary, args, argsTruncated } = card;
      // The ended part takes title, summary and arguments from the card it splits from, since an
      // outcome line often names just the tool.
      const part = { ...ended, ...detail, title, summary, repeat: left, live: card.live || ended.live };
      cards.push(capture(args ? { ...part, args, argsTruncated } : part, activity.detail));
      return;
    }
    left -= card.pending;
    // Takes the card out of the map's array as well, so the next outcome of this tool goes to the
    // call after it.
    calls.shift();
    // Changes the draft in place, which keeps the card where its call started. An earlier approval
    // survives unless the outcome brings a decision of its own.
    Object.assign(card, detail, {
      status: ended.status,
      icon: ended.icon,
      repeat: card.pending,
      pending: 0,
      live: card.live || ended.live,
      needsAttention: card.needsAttention || ended.needsAttention,
      reason: ended.reason,
      governance: ended.governance ?? card.governance,
    });
    capture(card, activity.detail);
  }
  // Reached with a rest when more calls ended than were open, as with "Bash completed" and no
  // start before it.
  if (left > 0) cards.push({ ...callCard(line, activity, OUTCOMES[line.phase]), repeat: left });
}

/** The refusal that stands right before a denial tells its reason: the two are one card. */
function takeRefusal(cards: Draft[]): string | undefined {
  const last = cards.at(-1);
  // A card with a tool is the denial of another call and must stay. Without a reason there's
  // nothing to hand on, so that notice stays as well.
  if (last?.status !== "denied" || last.tool || !last.reason) return undefined;
  cards.pop();
  return last.reason;
}

function callCard(line: LifecycleLine, activity: TranscriptActivity, status: CardStatus): Draft {
  // Arguments in the line itself, as in "Read(notes.txt) started", become the summary first;
  // capture then leaves it alone.
  const card: Draft = {
    ...cardOf(activity, status, line.tool),
    ...detailOf(activity),
    title: describeTool(line.tool).title,
    ...(line.args && { summary: line.args }),
    ...(line.reason && { reason: line.reason }),
  };
  return capture(card, activity.detail);
}

function cardOf(activity: TranscriptActivity, status: CardStatus, tool?: string) {
  return {
    status,
    repeat: activity.count,
    pending: 0,
    live: activity.live,
    needsAttention: activity.needsAttention || isProblem(status),
    icon: iconOf(status, tool),
    ...(tool && { tool }),
    ...(status === "denied" && { governance: DENIED }),
  };
}

function iconOf(status: CardStatus, tool?: string): ToolIcon {
  if (status === "denied") return "gate";
  return tool ? describeTool(tool).icon : "step";
}

function isProblem(status: CardStatus): boolean {
  return status === "failed" || status === "denied";
}

type Detail = Pick<ToolCard, "detail" | "detailTruncated">;

function detailOf({ text, fullText }: TranscriptActivity): Detail {
  // An empty `fullText` still counts as given, because `??` falls back to `text` just on null or
  // undefined. Blank lines are dropped before the limits count them.
  const lines = (fullText ?? text).split(/\r?\n/).filter((line) => line.trim());
  return boundDetail(lines);
}

function appendDetail(earlier: Detail, later: Detail): Detail {
  const { detail, detailTruncated } = boundDetail([...earlier.detail, ...later.detail]);
  // The flags are carried over because the new bounding can't see what was cut earlier. With 30
  // and 20 lines, 40 stay and the flag is set.
  return { detail, detailTruncated: detailTruncated || earlier.detailTruncated || later.detailTruncated };
}

function boundDetail(lines: readonly string[]): Detail {
  const detail: string[] = [];
  let length = 0;
  for (const line of lines) {
    // Runs when a further line is waiting, so exactly 40 short lines pass without being marked as
    // truncated.
    if (detail.length === DETAIL_LINES || length >= DETAIL_LENGTH) return { detail, detailTruncated: true };
    detail.push(line.length > LINE_LENGTH ? `${line.slice(0, LINE_LENGTH)}…` : line);
    length += line.length;
  }
  return { detail, detailTruncated: false };
}

/** Adds what a call was given and gave back, where the card doesn't know it yet. */
function capture(card: Draft, captured: ToolCallDetail | undefined): Draft {
  // Arguments and output are each filled once: the first text that isn't blank stays, and later
  // captures don't replace it.
  const args = captured?.args?.trim();
  const output = captured?.result?.trim();
  if (args && !card.args) {
    const cut = args.length > ARGS_LENGTH;
    card.args = cut ? `${args.slice(0, ARGS_LENGTH - 1)}…` : args;
    card.argsTruncated = cut || captured?.argsTruncated === true;
    // Reads the full arguments, not the cut ones, and leaves a summary from the line in place.
    card.summary ??= summaryOf(args);
  }
  if (output && !card.output) {
    const cut = output.length > OUTPUT_LENGTH;
    // The end is kept, unlike with arguments: slice(-8191) and the ellipsis make 8192 characters.
    card.output = cut ? `…${output.slice(1 - OUTPUT_LENGTH)}` : output;
    card.outputTruncated = cut || captured?.resultTruncated === true;
  }
  return card;
}

/** Of a call's JSON, its first text: that a worker was sent says less than what for. Numbers alone say nothing. */
function summaryOf(args: string): string | undefined {
  if (!args.startsWith("{")) return clamp(args.replace(/\s+/g, " "), SUMMARY_LENGTH);
  // Matches the first property alone and needs no valid JSON after it, so arguments that were cut
  // further on still give a summary. The pattern steps over escaped quotes inside the string.
  const [, text] = /^\{\s*"\w+":\s*("(?:[^"\\]|\\.)*")/.exec(args) ?? [];
  const first = text && parseJson(text);
  return typeof first === "string" ? clamp(goalOf(first), SUMMARY_LENGTH) : undefined;
}

/**
 * Cards merge when all of these agree. `detail` isn't among them, so a merged card shows the lines
 * of its first call and drops the others.
 */
const SAME = ["title", "tool", "status", "summary", "reason", "governance", "icon", "args", "output"] as const;

function mergeAdjacent(cards: readonly Draft[]): Draft[] {
  const merged: Draft[] = [];
  for (const card of cards) {
    const last = merged.at(-1);
    if (!last || SAME.some((field) => last[field] !== card[field])) {
      merged.push(card);
      continue;
    }
    last.repeat += card.repeat;
    last.live ||= card.live;
    last.needsAttention ||= card.needsAttention;
    last.detailTruncated ||= card.detailTruncated;
  }
  return merged;
}

/** Beside a call's own arguments and output, "Bash started" tells nothing more. */
function withoutLifecycleEcho({ tool, args, output, detail }: Omit<ToolCard, "key">): string[] {
  // Without arguments or output the ledger lines are all that the body has to show, so they stay.
  if (!tool || !(args || output)) return detail;
  return detail.filter((text) => {
    const line = parseLine(text);
    // Other notices and the lines of other tools are kept, as they may tell something that the
    // card doesn't.
    return line.kind !== "lifecycle" || line.tool !== tool;
  });
}
