/*
 * Reads one status line of a turn into a typed lifecycle step or notice. `parseLine` tries a
 * leading tag first, then a refusal, then an ending that names a phase; a line that fits none
 * becomes a plain note, so no text is dropped. `isToolSubject` keeps sentences and session names
 * from passing for tools, both in tagged requests and in lifecycle lines.
 */
import { clamp } from "./clamp.ts";

export type LifecyclePhase = "started" | "progress" | "completed" | "failed" | "denied" | "approved";

/** One status line of a turn, read: a step of a tool call, or a notice. */
export type ParsedLine = LifecycleLine | NoticeLine;

export interface LifecycleLine {
  kind: "lifecycle";
  tool: string;
  args?: string;
  phase: LifecyclePhase;
  reason?: string;
}

export interface NoticeLine {
  kind: "notice";
  /** The tag, such as "task.progress". */
  milestone?: string;
  body: string;
  status: "note" | "failed" | "denied";
  reason?: string;
  tool?: string;
}

const REASON_LENGTH = 400;
const ARGS_LENGTH = 64;

/**
 * The body needs at least one visible character and may run over several lines. A tag alone
 * doesn't match.
 */
const TAGGED = /^\[([a-z][a-z0-9._-]*)\]\s+(\S.*)$/is;
const REFUSAL = /^ZOVA(?:\s+policy)?\s+denied[:\s]\s*(.*)$/is;
/**
 * Looks at the last dotted part only: "task.failed" and "error" match, "unfailed" doesn't.
 */
const PROBLEM_TAG = /(^|\.)(failed|blocked|error|denied)$/i;
const TOOL_REQUEST = "session tool request:";
/**
 * "Read(src/a.ts)" parts into "Read" and "src/a.ts". With a closing bracket inside, or more than
 * 160 characters, nothing matches and the whole subject stands as the tool.
 */
const CALL = /^([^\s(]+)\(([^)]{0,160})\)$/;

/**
 * The long ending includes "approval" so that "Bash approval failed closed" leaves just "Bash" as
 * the subject.
 */
const ENDINGS: readonly [ending: string, phase: LifecyclePhase, reason?: string][] = [
  ["started", "started"],
  ["completed", "completed"],
  ["approval failed closed", "denied", "ZOVA's approval bridge failed closed, so the call was refused."],
  ["failed", "failed"],
  ["denied", "denied"],
  ["approved", "approved"],
  ["is still working", "progress"],
];

/** Sessions and the like start and complete too, but they are no tools. */
const NO_TOOLS = new Set([
  "claude session",
  "claude turn",
  "codex session",
  "codex turn",
  "cursor session",
  "cursor turn",
  "codex capability preflight",
  "the session",
  "zova",
  "session",
]);

export function parseLine(text: string): ParsedLine {
  const line = text.trim();
  const tagged = TAGGED.exec(line);
  if (tagged) return parseTagged(tagged[1]!, tagged[2]!);
  const refusal = refusalReason(line);
  if (refusal !== null) return { kind: "notice", body: line, status: "denied", reason: refusal };
  return parseLifecycle(line) ?? { kind: "notice", body: line, status: "note" };
}

/**
 * A refusal outranks a tool request, and both outrank the tag: "[x.failed]" before a refusal reads
 * as denied, not failed.
 */
function parseTagged(tag: string, body: string): NoticeLine {
  const notice = { kind: "notice", milestone: tag.toLowerCase(), body } as const;
  const refusal = refusalReason(body);
  if (refusal !== null) return { ...notice, status: "denied", reason: refusal };
  const tool = body.startsWith(TOOL_REQUEST) ? body.slice(TOOL_REQUEST.length).trim() : "";
  if (isToolSubject(tool)) return { ...notice, status: "note", tool };
  return PROBLEM_TAG.test(tag)
    ? { ...notice, status: "failed", reason: clamp(body, REASON_LENGTH) }
    : { ...notice, status: "note" };
}

/** Why ZOVA refused, or null when the line tells of no refusal. */
function refusalReason(line: string): string | null {
  const refusal = REFUSAL.exec(line);
  // Null passes through for "no refusal". A refusal with nothing after the colon gives the whole
  // line as its reason.
  return refusal && clamp(refusal[1] || line, REASON_LENGTH);
}

function parseLifecycle(line: string): LifecycleLine | null {
  // The ending must be a word of its own: "Bash restarted" doesn't count as "started", and neither
  // does a line of "started" alone, which has no subject.
  const found = ENDINGS.find(([ending]) => line.endsWith(ending) && /\s/.test(line.at(-ending.length - 1) ?? ""));
  if (!found) return null;
  const [ending, phase, reason] = found;
  const subject = line.slice(0, -ending.length).trim();
  // "Codex turn started" ends here, since its subject is in `NO_TOOLS`, and `parseLine` makes it a
  // note.
  if (!isToolSubject(subject)) return null;
  const call = CALL.exec(subject);
  return {
    kind: "lifecycle",
    tool: call?.[1] ?? subject,
    ...(call?.[2]?.trim() && { args: clamp(call[2], ARGS_LENGTH) }),
    phase,
    ...(reason && { reason }),
  };
}

/**
 * Accepts at most 64 characters and four words, beginning with a letter, digit or underscore. An
 * empty text fails that first-character test.
 */
export function isToolSubject(text: string): boolean {
  const subject = text.trim();
  return (
    subject.length <= 64 &&
    /^[\p{L}\p{N}_]/u.test(subject) &&
    !/[:;,]$/.test(subject) &&
    subject.split(/\s+/).length <= 4 &&
    !NO_TOOLS.has(subject.toLowerCase())
  );
}
