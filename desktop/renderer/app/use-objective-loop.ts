/*
 * Joins the loop runs and jobs of the desktop state into one status for a task, and derives from
 * it the composer's activity and the stop and resume handlers. A handler is undefined when the
 * status doesn't allow its action.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { LoopRun } from "@zova/contracts/workflow/loop-run";
import { useMemo } from "react";
import { buildObjectiveLoopStatusForTask, objectiveLoopComposerActivity } from "../../shared/objective-loop.ts";
import { applied } from "./create-app.ts";
import { showFailure } from "./notices.ts";
import { useApp, useAppState } from "./use-app.ts";

/**
 * Shared constants, because a selector that answered a fresh `[]` each time would look changed at
 * every check and make React render without end.
 */
const NO_JOBS: readonly DispatchJob[] = [];
const NO_LOOPS: readonly LoopRun[] = [];

/** The loop that works on a chat's task until its checks pass, with what can be done about it. */
export function useObjectiveLoop(taskId: string) {
  const app = useApp();
  const loops = useAppState((state) => state.desktop?.loopRuns ?? NO_LOOPS);
  const jobs = useAppState((state) => state.desktop?.dispatchJobs ?? NO_JOBS);
  const loop = useMemo(() => buildObjectiveLoopStatusForTask(taskId, loops, jobs), [taskId, loops, jobs]);
  const { zova } = app;
  const jobId = loop?.resumeFromJobId;
  // The assertion holds because `stop` is called only from the handler that exists when
  // `loop?.canStop` is true.
  const stop = () => zova.pauseAutonomyCommitment({ kind: "loop", id: loop!.loopId });
  return {
    activity: objectiveLoopComposerActivity(loop),
    controls: {
      objectiveLoopStatus: loop,
      onStopObjectiveLoop: loop?.canStop
        ? () => void showFailure(app, applied(app, stop()), "The loop could not be stopped")
        : undefined,
      onResumeObjectiveLoop:
        loop?.canResume && jobId
          ? () => void showFailure(app, applied(app, zova.resumeObjectiveLoop({ jobId })), "The loop could not go on")
          : undefined,
    },
  };
}
