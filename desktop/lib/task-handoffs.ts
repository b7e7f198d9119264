/*
 * Answers the request for a task's handoffs with one page of limited size. The handler has the
 * task checked against the selected chat, fetches its details and gives the records to
 * projectHandoffPage, which picks and orders them and lets itemOf flatten each one. Whatever a
 * limit cuts off is reported as a number.
 */
import { classifyHandoffPacket } from "@zova/client/handoff-packet";
import type { HandoffRecord } from "@zova/contracts/work/handoff-record";
import type { HandoffPage } from "../shared/requests.ts";
import { requireRendererTask } from "./renderer-chat-scope.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import { type ChatDesk, holdSelection } from "./selected-chat.ts";

const HANDOFF_PAGE_LIMIT = 20;
const CHANGED_FILES_LIMIT = 20;

/** What agents left on a task for the next one. */
export function registerTaskHandoffs({ handle }: RequestHandlers, desk: ChatDesk): void {
  handle("taskHandoffs", async ({ taskId }) => {
    // Held before the first await, so that a chat switch during either of the two lookups is
    // noticed by the check after them.
    const requireSameChat = holdSelection(desk);
    await requireRendererTask(desk.client, desk.selection.chatId, taskId);
    const { handoffs } = await desk.client.getTaskDetail(taskId);
    requireSameChat("The selected chat changed before the handoff loaded.");
    return projectHandoffPage(handoffs);
  });
}

/** The newest first; the brain lists them oldest first. */
export function projectHandoffPage(handoffs: readonly HandoffRecord[]): HandoffPage {
  // With 23 records the slice keeps indexes 3 to 22 and omitted is 3. The reversal works on that
  // copy, so the caller's list stays as it is.
  return {
    items: handoffs.slice(-HANDOFF_PAGE_LIMIT).reverse().map(itemOf),
    omitted: Math.max(0, handoffs.length - HANDOFF_PAGE_LIMIT),
  };
}

function itemOf(record: HandoffRecord): HandoffPage["items"][number] {
  const { id, packetTitle, packetBody, status, createdAt, fromLane, toLane } = record;
  // Without a packet the lists below come out empty and diffVerified is false; contract still
  // tells how the packet was classified.
  const { contract, packet } = classifyHandoffPacket(record.packetJson);
  const changedFiles = packet?.changedFiles ?? [];
  return {
    id,
    packetTitle,
    packetBody,
    contract,
    status,
    createdAt,
    fromLane: fromLane.key,
    toLane: toLane?.key ?? null,
    changedFiles: changedFiles.slice(0, CHANGED_FILES_LIMIT),
    changedFilesOmitted: Math.max(0, changedFiles.length - CHANGED_FILES_LIMIT),
    checks: (packet?.checks ?? []).map(({ name, outcome }) => ({ name, outcome })),
    degradedReasons: packet?.degraded.reasons ?? [],
    diffVerified: packet?.diffVerified ?? false,
  };
}
