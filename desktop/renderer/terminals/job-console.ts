/*
 * Works out, poll by poll, what a view of a job's live console should write and say. Each poll
 * takes the last state and a fresh read, and returns a new state with the text, the messages and
 * whether to go on. Sequence numbers let it leave out frames already written and count those that
 * never came. The caller has to pass the returned state into the next poll, or the same frames are
 * written again.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { JobTerminalRead } from "../../shared/requests.ts";

export const JOB_TERMINAL_ATTACH_PREFIX = "pty:job:";

/** Where a job's live console is read, or null when it has none. */
export function jobTerminalAttachId(job: Pick<DispatchJob, "id" | "ptySessionId"> | null): string | null {
  // The id must carry this job's own id and end in 8 to 64 lowercase hex digits: for job `j1`,
  // `pty:job:j2:0123abcd` gives null. The id returned has its outer spaces cut off.
  const id = job?.ptySessionId?.trim();
  const prefix = `${JOB_TERMINAL_ATTACH_PREFIX}${job?.id}:`;
  return id?.startsWith(prefix) && /^[0-9a-f]{8,64}$/.test(id.slice(prefix.length)) ? id : null;
}

/** How far a view has followed a job's console. */
export interface JobConsoleState {
  /**
   * The highest sequence number written so far. It starts at 0, so frame 1 is the first one
   * expected.
   */
  cursor: number;
  /** The most frames that the brain has told of as dropped. */
  dropped: number;
  applied: number;
  /** Frames that left the live buffer before this view read them. */
  trimmed: number;
  /** Frames that the brain never buffered. */
  lost: number;
  phase: "connecting" | "attached" | "ended";
}

export const INITIAL_JOB_TERMINAL_ATTACH_STATE: Readonly<JobConsoleState> = {
  cursor: 0,
  dropped: 0,
  applied: 0,
  trimmed: 0,
  lost: 0,
  phase: "connecting",
};

export interface JobConsolePoll {
  state: JobConsoleState;
  /** For the terminal, in this order. */
  writes: string[];
  /** Which output is missing. */
  notice: string | null;
  /** Why there is nothing to show. */
  degrade: string | null;
  /** How the console ended. */
  ended: string | null;
  stop: boolean;
  /** More is there to read at once. */
  more: boolean;
}

type ConsoleRead = Extract<JobTerminalRead, { status: "ok" }>;

export function applyJobTerminalPoll(state: JobConsoleState, read: ConsoleRead): JobConsolePoll {
  return read.available ? follow(state, read) : close(state, read.jobStatus);
}

function follow(state: JobConsoleState, read: ConsoleRead): JobConsolePoll {
  // A read may overlap the one before, so frames up to the cursor are left out. The rest must be
  // sorted, as the first is used to measure the gap and the last becomes the new cursor.
  const frames = read.frames.filter(({ seq }) => seq > state.cursor).sort((a, b) => a.seq - b.seq);
  const expected = state.cursor + 1;
  // The gap before the new output, taken from the buffer's start or the first new frame, whichever
  // shows more. With cursor 0 and both at 40, it is 40 - 1 = 39. Where either is absent, it counts
  // as no gap.
  const skipped = Math.max(0, (read.firstSeq ?? expected) - expected, (frames[0]?.seq ?? expected) - expected);
  // `dropped` is a running total, so only its growth is new. A total lower than before adds
  // nothing.
  const newlyLost = Math.max(0, read.dropped - state.dropped);
  const missing = skipped + newlyLost;

  const cursor = frames.at(-1)?.seq ?? state.cursor;
  const more = read.lastSeq > cursor;
  // A finished job isn't enough to stop: at cursor 2 with `lastSeq` 3, one frame is still to be
  // read.
  const stop = isFinished(read.jobStatus) && !more;
  const next: JobConsoleState = {
    cursor,
    dropped: Math.max(state.dropped, read.dropped),
    applied: state.applied + frames.length,
    trimmed: state.trimmed + skipped,
    lost: state.lost + newlyLost,
    phase: stop ? "ended" : "attached",
  };
  return {
    state: next,
    writes: [...(missing > 0 ? [gapMarker(missing)] : []), ...frames.map(({ data }) => data)],
    notice: jobTerminalGapNotice(next),
    degrade: null,
    ended: stop ? "This job has finished. You are looking at the end of its console." : null,
    stop,
    more,
  };
}

/**
 * Without a buffer there is nothing more to poll, whatever the job's status. A view that never
 * wrote a frame gets a reason for its emptiness in `degrade`; one that did gets a closing line in
 * `ended`.
 */
function close(state: JobConsoleState, jobStatus: string): JobConsolePoll {
  const finished = isFinished(jobStatus);
  const sawNothing = state.applied === 0;
  return {
    state: { ...state, phase: "ended" },
    writes: [],
    notice: jobTerminalGapNotice(state),
    degrade: sawNothing ? nothingHeld(finished) : null,
    ended: sawNothing ? null : closedAfter(finished),
    stop: true,
    more: false,
  };
}

function nothingHeld(finished: boolean): string {
  return finished
    ? "This job has finished and ZOVA is no longer holding its live console."
    : "ZOVA is not holding a live console for this job right now — the brain was restarted, or its buffer was released.";
}

function closedAfter(finished: boolean): string {
  return finished
    ? "This job finished and its live console is closed. Everything above is what ZOVA relayed while it ran."
    : "The live console closed before this job finished. Everything above is what ZOVA relayed; the Timeline holds the recorded stream.";
}

/** In yellow, on a line of its own. */
function gapMarker(missing: number): string {
  return `\r\n\x1b[33m── ZOVA: output gap, ${missing} frame(s) missing ──\x1b[0m\r\n`;
}

export function jobTerminalGapNotice({ trimmed, lost }: Pick<JobConsoleState, "trimmed" | "lost">): string | null {
  const gaps = [
    trimmed > 0 && `${trimmed} frame(s) of earlier output scrolled out of ZOVA's live buffer`,
    lost > 0 && `${lost} frame(s) were dropped before they reached ZOVA`,
  ].filter(Boolean);
  if (gaps.length === 0) return null;
  return `Output gap: ${gaps.join("; ")}. The agent itself was never paused — only this view lost bytes. The Timeline's recorded stream is a separate channel and is unaffected.`;
}

function isFinished(jobStatus: string): boolean {
  return ["done", "failed", "interrupted"].includes(jobStatus);
}
