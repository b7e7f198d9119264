/*
 * Reads a mission's remaining crew time from the main process and turns it into a short status
 * line. The hook asks again whenever the root job, its status or the job count changes, and
 * `budgetLine` words the answer.
 */
import type { DispatchBudget } from "@zova/contracts/jobs/dispatch-budget";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { useEffect, useState } from "react";
import type { MissionBudget } from "../chat/submit-blocker.ts";
import { durationText } from "../time/elapsed-time.ts";
import { useApp } from "./use-app.ts";

/** What is left of the time that a turn's crew may use; read anew when the turn's work changes. */
export function useMissionBudget(root: DispatchJob | null, jobCount: number): MissionBudget | null {
  const { zova } = useApp();
  const [budget, setBudget] = useState<MissionBudget | null>(null);
  const rootId = root?.id;
  const status = root?.status;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new worker takes its share.
  useEffect(() => {
    // Without a root job nothing is asked, and the line of an earlier one is cleared.
    if (!rootId) return setBudget(null);
    // Belongs to this run of the effect alone: the cleanup clears it, so a slow answer for a
    // former root can't overwrite a newer one.
    let current = true;
    const show = (line: MissionBudget) => {
      if (current) setBudget(line);
    };
    zova.getDispatchBudget(rootId).then(
      (pool) => show(budgetLine(pool)),
      () => show({ status: "poll-fail", summaryLabel: "budget unavailable" }),
    );
    return () => {
      current = false;
    };
  }, [zova, rootId, status, jobCount]);
  return budget;
}

export function budgetLine({ poolMs, remainingMs }: Pick<DispatchBudget, "poolMs" | "remainingMs">): MissionBudget {
  // Checked first, so a pool of 0 never reads as exhausted; a pool of 60000 with 0 or less
  // remaining does.
  if (poolMs <= 0) return { status: "unknown", summaryLabel: "no crew pool" };
  const pool = durationText(poolMs);
  return remainingMs > 0
    ? { status: "ready", summaryLabel: `${durationText(remainingMs)} left of ${pool} pool` }
    : { status: "exhausted", summaryLabel: `pool exhausted (0s of ${pool})` };
}
