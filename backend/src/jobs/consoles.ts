import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { ConsoleFrame, JobConsole } from "@zova/contracts/jobs/job-console";
import { onJobEnded } from "./end-job.ts";

// What running jobs' terminals show. It is worth watching, not keeping, so it lives in memory only.

interface Ring {
  frames: ConsoleFrame[];
  length: number;
}

const MOST_LENGTH = 1024 * 1024;
/** Old frames go many at once, which costs little for each. */
const SLACK = MOST_LENGTH / 4;
const KEPT_AFTER_END_MS = 600_000;

const rings = new Map<string, Ring>();

/** Frames that come again, because the answer was lost, are left out. */
export function appendFrames(jobId: string, frames: readonly ConsoleFrame[]): void {
  const ring = rings.get(jobId) ?? { frames: [], length: 0 };
  rings.set(jobId, ring);
  for (const frame of frames) {
    if (frame.seq <= (ring.frames.at(-1)?.seq ?? 0)) continue;
    ring.frames.push(frame);
    ring.length += frame.data.length;
  }
  if (ring.length > MOST_LENGTH + SLACK) dropOldest(ring);
}

function dropOldest(ring: Ring): void {
  let count = 0;
  while (ring.length > MOST_LENGTH && count < ring.frames.length - 1) ring.length -= ring.frames[count++]!.data.length;
  ring.frames.splice(0, count);
}

export function readConsole({ id, status }: DispatchJob, afterSeq: number, limit: number): JobConsole {
  const frames = rings.get(id)?.frames ?? [];
  const [first, last] = [frames[0]?.seq ?? null, frames.at(-1)?.seq ?? 0];
  const next = frames.findIndex((frame) => frame.seq > afterSeq);
  return {
    available: frames.length > 0,
    jobStatus: status,
    frames: next < 0 ? [] : frames.slice(next, next + limit),
    firstSeq: first,
    lastSeq: last,
    dropped: last - frames.length,
  };
}

onJobEnded((_store, { id }) => {
  if (rings.has(id)) setTimeout(() => rings.delete(id), KEPT_AFTER_END_MS).unref();
});
