import { listOpen } from "../approvals/approvals.ts";
import type { Store } from "../storage/store.ts";
import { closeTasksOf } from "../tasks/tasks.ts";
import { interruptJob } from "./interrupt-job.ts";
import { listJobs } from "./jobs.ts";

/** Who tries the first task again after a failed start shouldn't find the remains of the last try. */
export function cleanupQuickstart(store: Store) {
  const tasks = closeTasksOf(store, "quickstart");
  const jobs = tasks.flatMap((taskId) => listJobs(store, { taskId, activeOnly: true, limit: 200 }));
  const approvals = listOpen(store, "command").filter(({ taskId }) => tasks.includes(taskId));
  for (const { id } of jobs) interruptJob(store, id);
  return { tasks: tasks.length, jobs: jobs.length, approvals: approvals.length };
}
