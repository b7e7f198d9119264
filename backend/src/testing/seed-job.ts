/*
 * Writes a job and its token straight into the database, so that a test can start from any status
 * without dispatching and claiming.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { digestOf } from "../digest-of.ts";
import type { Store } from "../storage/store.ts";

interface SeededJob {
  chatId: string;
  taskId?: string;
  mode?: string;
  parentJobId?: string;
  status?: DispatchJob["status"];
  vendor?: string;
}

/** A job as it stands in the database, and the token of its agent. */
export function seedJob(store: Store, job: SeededJob): { jobId: string; token: string } {
  // The task defaults to the chat's id, which also names a task.
  const { chatId, taskId = chatId, mode = "worker", parentJobId, status = "running", vendor = "codex" } = job;
  return store.write(() => {
    const id = store.newId();
    const token = `job-token-${id}`;
    const now = store.now();
    // A parent is taken as the root itself: its child gets depth 1 and the parent's id as root,
    // while a job without one is its own root.
    store.insert("dispatch_jobs", {
      id,
      chat_id: chatId,
      task_id: taskId,
      parent_job_id: parentJobId ?? null,
      root_job_id: parentJobId ?? id,
      depth: parentJobId ? 1 : 0,
      kind: "oneshot",
      capability_mode: mode,
      vendor,
      lane_id: vendor,
      brief: "GOAL: say hello",
      status,
      created_at: now,
    });
    // Only the digest is stored, so the token must be returned here.
    store.insert("job_tokens", { digest: digestOf(token), job_id: id, created_at: now });
    return { jobId: id, token };
  });
}
