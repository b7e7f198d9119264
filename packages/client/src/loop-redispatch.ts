/*
 * Builds the input of a new dispatch from a job that already ran, linked to it by `resumeOfJobId`.
 */
import { DispatchInput } from "@zova/contracts/jobs/dispatch-input";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { LoopRun } from "@zova/contracts/workflow/loop-run";

/** The same work again, which goes on with the agent's session where its vendor can. */
export function buildLoopRedispatch(job: DispatchJob, loop: LoopRun | null): DispatchInput {
  const { kind, vendor, brief, chatId, taskId, workspacePath, capabilityMode, role, harnessKey, model, effort } = job;
  const carried = {
    kind,
    vendor,
    brief,
    chatId,
    taskId,
    workspacePath,
    capabilityMode,
    role,
    harnessKey,
    model,
    effort,
  };
  // The job holds null where nothing was set; such members are left out. With `model` null and
  // `effort` "high" only `effort` goes on. False, 0 and "" stay.
  const known = Object.entries(carried).filter(([, value]) => value !== null);
  return DispatchInput.parse({
    ...Object.fromEntries(known),
    ...(loop && { loop: { kind: loop.kind, maxIterations: loop.budget.maxIterations } }),
    resumeOfJobId: job.id,
  });
}
