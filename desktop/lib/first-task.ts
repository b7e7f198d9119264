/*
 * Runs one quickstart task from end to end and hands back a result object for success or failure.
 * Vendor readiness decides the vendor, a chat is created for the work, the task is seeded into it,
 * and its job is polled until it ends. The finished job then feeds two follow-ups in turn: its
 * answer is posted to the chat, and a memory note is found or written. Errors raised once the chat
 * exists are classified for the chosen vendor.
 */
import type { ZovaApiClient } from "@zova/client/api-client";
import { classifyVendorFailure, pickQuickstartVendor, seedQuickstartTask } from "@zova/client/quickstart";
import { CHAT_LANE } from "@zova/contracts/chat/stream-chunk";
import { CONTROL_WAIT_MAX_MS } from "@zova/contracts/control/wait";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import type { FirstTaskResult } from "../shared/requests.ts";
import { safeLine, safeReason } from "./debug-mode.ts";

/**
 * Ten minutes in all. The deadline is looked at only between requests, so the last wait can run
 * past it.
 */
const PATIENCE_MS = 600_000;

/** Shows a newcomer the whole way once: a folder, an agent that reads it, its answer, and what is remembered of it. */
export async function runFirstTask(client: ZovaApiClient, workspacePath: string | null): Promise<FirstTaskResult> {
  if (!workspacePath) return { ok: false, reason: "canceled" };
  // A failed read becomes null, which both the vendor pick and the later failure classification
  // receive.
  const readiness = await client.getVendorReadiness({ refresh: true }).catch(() => null);
  const vendor = pickQuickstartVendor(readiness);
  if (!vendor) return { ok: false, reason: "no-vendor-ready" };

  let chatId: string;
  try {
    chatId = (await client.createChat({ workspacePath })).id;
  } catch (error) {
    const why = safeReason(error);
    const message = `ZOVA couldn't open a chat for your first task: ${why}. Try again.`;
    return { ok: false, reason: "error", message, retryable: true };
  }

  // Stays false when seeding throws as well as when it answers not ok, so both cases archive the
  // chat. Once true, a failed or overdue job keeps its chat.
  let isSeeded = false;
  try {
    const seeding = await seedQuickstartTask(client, { chatId, workspacePath, vendor });
    isSeeded = seeding.ok;
    if (!seeding.ok) return { ok: false, reason: "no-vendor-ready" };
    const { id: jobId, taskId } = seeding.job;
    const job = await waitForFirstTaskCompletion(client, jobId);
    // Posted before the note is written, so a failure there can't keep the answer out of the chat,
    // though the run then still reports an error.
    await tellAnswer(client, chatId, job);
    const memoryId = await rememberFirstTask(client, job);
    const completedAt = job.endedAt ?? new Date().toISOString();
    return { ok: true, chatId, taskId, jobId, memoryId, vendor, workspacePath, completedAt };
  } catch (error) {
    const { title, detail, fixHint, retryable } = classifyVendorFailure({ vendor, readiness, error });
    return {
      ok: false,
      reason: "error",
      message: `${title}: ${safeLine(detail)}`,
      ...(fixHint && { fixHint }),
      retryable,
    };
  } finally {
    // A chat in which nothing began would only puzzle the newcomer.
    if (!isSeeded) await client.archiveChat(chatId).catch(() => {});
  }
}

async function waitForFirstTaskCompletion(client: ZovaApiClient, jobId: string): Promise<DispatchJob> {
  const deadline = Date.now() + PATIENCE_MS;
  while (Date.now() < deadline) {
    // The loop has no pause of its own; its pace comes from the wait asked for here.
    const job = await client.getDispatchJob(jobId, { waitMs: CONTROL_WAIT_MAX_MS });
    if (job.status === "done") return job;
    if (job.status === "failed" || job.status === "interrupted") {
      // The job's own text is preferred, and a blank one falls back to the status. The throw ends
      // up in the classification in `runFirstTask`.
      throw new Error(job.result?.trim() || `first task ended with status '${job.status}'`);
    }
  }
  throw new Error("first task is still running; open the activity log and retry onboarding");
}

/** The newcomer reads the answer in the chat, which has no orchestrator yet to tell it. */
async function tellAnswer(client: ZovaApiClient, chatId: string, { id, result }: DispatchJob): Promise<void> {
  const content = result?.trim();
  if (!content) return;
  // Built from the job id alone, so a repeat for the same job carries the same key.
  const claimKey = `first-task:${id}`;
  await client.claimStreamChunk({ taskId: chatId, laneId: CHAT_LANE, claimKey, kind: "output.message", content });
}

/** The agent may have noted something itself. */
async function rememberFirstTask(client: ZovaApiClient, { taskId, vendor, result }: DispatchJob): Promise<string> {
  const [known] = await client.recallRelatedToTask(taskId);
  if (known) return known.id;
  const outcome = result?.trim() || "The read-only repository summary ran and touched no files.";
  // The cut applies to the whole text, prefix included, so a long answer loses its end.
  const note = await client.addMemoryNote({
    kind: "attempt",
    text: `ZOVA quickstart completed on ${vendorLabel(vendor)}. ${outcome}`.slice(0, 10_000),
    taskId,
    topics: ["quickstart", "onboarding"],
    trust: "low",
    createdBy: "zova-quickstart",
  });
  return note.id;
}
