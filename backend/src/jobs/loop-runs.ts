import { LoopConfig } from "@zova/contracts/workflow/loop";
import type { LoopRun } from "@zova/contracts/workflow/loop-run";
import type { Store } from "../storage/store.ts";
import { where } from "../storage/where.ts";

type LoopRow = Omit<LoopRun, "budget" | "progress"> & { config: string; progress: string | null };

interface NewLoop {
  jobId: string;
  taskId: string;
  config: LoopConfig | undefined;
}

export function openLoop(store: Store, { jobId, taskId, config }: NewLoop): void {
  const loop = LoopConfig.parse(config ?? {});
  store.insert("loop_runs", {
    id: store.newId(),
    task_id: taskId,
    job_id: jobId,
    kind: loop.kind,
    status: "running",
    iterations: 0,
    config: JSON.stringify(loop),
    started_at: store.now(),
  });
}

export function loopConfigOf(store: Store, jobId: string): LoopConfig | null {
  const loop = store.get<{ config: string }>("SELECT config FROM loop_runs WHERE job_id = ?", [jobId]);
  return loop ? JSON.parse(loop.config) : null;
}

export function listLoopRuns(store: Store, chatId?: string): LoopRun[] {
  const { condition, values } = where({ chat_id: chatId });
  const rows = store.all<LoopRow>(
    `SELECT loop_runs.id, loop_runs.task_id AS taskId, job_id AS dispatchJobId, loop_runs.kind, loop_runs.status,
            iterations, config, progress, stop_reason AS stopReason, loop_runs.started_at AS startedAt
     FROM loop_runs JOIN dispatch_jobs ON dispatch_jobs.id = job_id
     WHERE ${condition} ORDER BY loop_runs.id DESC LIMIT 200`,
    values,
  );
  return rows.map(({ config, progress, ...run }) => ({
    ...run,
    budget: { maxIterations: (JSON.parse(config) as LoopConfig).maxIterations },
    progress: progress === null ? null : JSON.parse(progress),
  }));
}
