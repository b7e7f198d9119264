/*
 * Lets the operator inspect and steer dispatch jobs: read or raise a budget, interrupt, revoke
 * grants, send a message, list descendants. Every handler first looks the job up against the
 * selected chat and goes on with the id from that lookup, not the one the window sent. Actions
 * that change something use requireHeldJob, with a message for a selection that changed meanwhile.
 * Bad input is refused before any lookup.
 */
import type { ZovaApiClient } from "@zova/client/api-client";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { descendantCapError } from "../shared/ipc.ts";
import { requireRendererDispatchJob } from "./renderer-chat-scope.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import { type ChatDesk, holdSelection, requireHeldJob } from "./selected-chat.ts";

const STEER_MAX = 16_000;

/** How the operator acts on a job of the selected chat. */
export function registerDispatchControl({ handle }: RequestHandlers, desk: ChatDesk): void {
  handle("getDispatchBudget", async ({ jobId }) => {
    // Held before the first await, and checked once the budget has arrived, so that a late one
    // isn't shown for another chat.
    const requireSameChat = holdSelection(desk);
    const { id } = await requireRendererDispatchJob(desk.client, desk.selection.chatId, jobId);
    const budget = await desk.client.getDispatchBudget(id);
    requireSameChat("The selected chat changed while budget was loading.");
    return budget;
  });

  handle("raiseDispatchBudget", async ({ jobId, maxDescendantWallMs, maxTotalDescendants }) => {
    // The cap is optional. Left out, it skips this check and is passed on as undefined.
    const refusal = maxTotalDescendants === undefined ? null : descendantCapError(maxTotalDescendants);
    if (refusal) throw new Error(`Descendant cap ${refusal}.`);
    const { id } = await requireHeldJob(desk, jobId, "The selected chat changed before the budget raise.");
    return desk.client.raiseDispatchBudget(id, { maxDescendantWallMs, maxTotalDescendants });
  });

  handle("interruptDispatch", async ({ jobId }) => {
    const job = await requireHeldJob(desk, jobId, "The selected chat changed before interruption.");
    await interruptActiveJob(desk.client, job);
  });

  handle("revokeDispatchGrants", async ({ jobId }) => {
    const { id } = await requireHeldJob(desk, jobId, "The selected chat changed before the revocation.");
    return desk.client.revokeDispatchGrants(id);
  });

  handle("steerDispatch", async ({ jobId, message }) => {
    // Anything but a string counts as empty. The bound applies to the trimmed text: 16,000
    // characters pass, 16,001 don't.
    const text = typeof message === "string" ? message.trim() : "";
    if (!text) throw new Error("Steer message is empty.");
    if (text.length > STEER_MAX) throw new Error("Steer message exceeds the 16k character bound.");
    const { id, status } = await requireHeldJob(desk, jobId, "The selected chat changed before steering.");
    // Stricter than interruption, which also takes a queued job. The status is the one just looked
    // up.
    if (status !== "running") throw new Error(`Dispatch '${id}' is ${status}; steer requires a running job.`);
    await desk.client.steerDispatchJob(id, text);
  });

  handle("nativeDescendants", async ({ jobId }) => {
    const { id } = await requireRendererDispatchJob(desk.client, desk.selection.chatId, jobId);
    return desk.client.getGovernedDescendants(id);
  });
}

/**
 * Judges by the status in the job it is given, so callers should pass one freshly read. A job that
 * is neither queued nor running throws, and the brain isn't asked.
 */
export async function interruptActiveJob(client: ZovaApiClient, { id, status }: DispatchJob): Promise<void> {
  if (status !== "queued" && status !== "running") throw new Error(`Dispatch '${id}' is already ${status}.`);
  await client.interruptDispatchJob(id);
}
