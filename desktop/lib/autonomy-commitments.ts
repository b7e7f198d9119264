/*
 * Lets the renderer pause self-running work and restart a loop. A pause request picks its function
 * from a map by kind, and that function either changes the record's status or interrupts the job
 * behind it. A resume goes through several refusals first, then enqueues a new dispatch built from
 * the old job. Both handlers check the id that came from the renderer before they use it in a
 * call.
 */
import type { ZovaApiClient } from "@zova/client/api-client";
import { buildLoopRedispatch } from "@zova/client/loop-redispatch";
import { withLaneDefaultModel } from "../shared/crew-config.ts";
import { loopForJob, resumeEligibility } from "../shared/objective-loop.ts";
import { interruptActiveJob } from "./dispatch-control.ts";
import { requireRendererRecordId } from "./renderer-chat-scope.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import type { ChatDesk } from "./selected-chat.ts";
import type { SettingsStore } from "./settings-store.ts";

type Pause = (client: ZovaApiClient, id: string) => Promise<unknown>;

/** What ZOVA does on its own, by kind, and how each is paused. */
const pauses = new Map<string, Pause>([
  ["schedule", (client, scheduleId) => client.updateSchedule({ scheduleId, status: "paused" })],
  ["dispatch", async (client, jobId) => interruptActiveJob(client, await client.getDispatchJob(jobId))],
  ["workflow", pauseWorkflow],
  ["loop", pauseLoop],
]);

/** Work that goes on by itself: the operator pauses any of it, and resumes a loop of the selected chat. */
export function registerAutonomyCommitments(
  { handle }: RequestHandlers,
  desk: ChatDesk & { readonly settings: SettingsStore },
): void {
  handle("pauseAutonomyCommitment", async ({ kind, id }) => {
    const commitmentId = requireRendererRecordId(id, "commitment");
    const pause = pauses.get(kind);
    // The kind comes from the renderer, so one that the map doesn't hold has to end here.
    if (!pause) throw new Error("Unknown commitment kind.");
    await pause(desk.client, commitmentId);
  });

  handle("resumeObjectiveLoop", async ({ jobId }) => {
    // Taken once, before the first await, so that all the steps below use the same client and
    // selection object.
    const { client, selection, settings } = desk;
    const job = await client.getDispatchJob(requireRendererRecordId(jobId, "dispatch job"));
    // Without a selected chat nothing can be resumed, not even a job that has no chat itself.
    if (!selection.chatId || job.chatId !== selection.chatId) {
      throw new Error("Resume is only available for a loop dispatch in the selected chat.");
    }
    if (job.kind !== "loop") throw new Error("Only loop dispatches can be resumed from here.");
    const loop = loopForJob(await client.listLoopRuns({ chatId: selection.chatId }), job.id);
    // A job without a loop record gives no refusal here and is dispatched again from the job
    // alone.
    const refusal = loop && resumeEligibility(loop, job).resumeBlockedReason;
    if (refusal) throw new Error(refusal);
    const input = withLaneDefaultModel(settings.profile.crew, buildLoopRedispatch(job, loop));
    const resumed = await client.enqueueDispatch({ ...input, dispatchedBy: "operator" });
    // The id of the newly enqueued job, not the one that was asked for.
    return { jobId: resumed.id };
  });
}

async function pauseWorkflow(client: ZovaApiClient, workflowRunId: string): Promise<void> {
  const { run } = await client.getWorkflowRun(workflowRunId);
  // Only a running or applied run can be paused; one that is already paused throws, and its status
  // isn't written again.
  if (run.status !== "running" && run.status !== "applied") {
    throw new Error(`Workflow '${workflowRunId}' is ${run.status}, not pausable.`);
  }
  await client.updateWorkflowRun({ workflowRunId, status: "paused" });
}

/** Its job first: a loop that reads as stopped must not work on. */
async function pauseLoop(client: ZovaApiClient, loopId: string): Promise<void> {
  // Loops of every chat are listed here, unlike on resume. If the id isn't among them, no job is
  // interrupted but the update is still sent.
  const loop = (await client.listLoopRuns()).find(({ id }) => id === loopId);
  if (loop) await client.interruptDispatchJob(loop.dispatchJobId);
  await client.updateLoopRun({ loopId, status: "aborted", stopReason: "paused_by_operator" });
}
