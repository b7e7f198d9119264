import { compareCodeUnits } from "@zova/contracts/base/canonical-json";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { isActiveJob } from "../jobs/job-status.ts";

/** Whether a chat has a turn running, and the root job that carries it. */
export interface MissionTurnState {
  activeRoot: DispatchJob | null;
  latestRoot: DispatchJob | null;
  running: boolean;
  /** The turn runs, but this window didn't start it. */
  recovered: boolean;
}

export function deriveMissionTurnState(jobs: readonly DispatchJob[], sending: boolean): MissionTurnState {
  const roots = jobs
    .filter((job) => job.parentJobId === null)
    .sort((a, b) => compareCodeUnits(b.createdAt, a.createdAt));
  const activeRoot = roots.find(isActiveJob) ?? null;
  return {
    activeRoot,
    latestRoot: roots[0] ?? null,
    running: sending || activeRoot !== null,
    recovered: !sending && activeRoot !== null,
  };
}

/** By chat id: the root job whose records the live lines show. It stays, ended or not, until those lines go. */
export type LiveTurnRoots = ReadonlyMap<string, string | null>;

export function pinLiveTurnRoots(
  pins: LiveTurnRoots,
  chatsWithLiveLines: readonly string[],
  jobs: readonly DispatchJob[],
): LiveTurnRoots {
  const activeRootOf = (chatId: string) =>
    deriveMissionTurnState(
      jobs.filter((job) => job.chatId === chatId),
      false,
    ).activeRoot?.id ?? null;
  return new Map(chatsWithLiveLines.map((chatId) => [chatId, pins.get(chatId) ?? activeRootOf(chatId)]));
}
