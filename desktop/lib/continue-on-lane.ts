/*
 * Files the selected mission's next turn with another vendor. The request passes through a chain
 * of checks on selection, task, lane and chat, then buildLaneContinuation makes the dispatch from
 * the task's handoffs, and the brain enqueues it. Refusals decided here come back as values with a
 * reason, while a failing client call rejects. The selection is held at the start and checked
 * again right before filing, because several awaits lie between.
 */
import { buildCapabilityPreflight } from "@zova/client/capability-preflight";
import { buildLaneContinuation } from "@zova/client/lane-continuation";
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import type { ContinueOnLaneRequest, ContinueOnLaneResult } from "../shared/requests.ts";
import type { ReadinessCache } from "./readiness-cache.ts";
import { requireActiveRendererChat, requireRendererTask } from "./renderer-chat-scope.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import { type ChatDesk, holdSelection } from "./selected-chat.ts";

interface ReadinessDesk extends ChatDesk {
  readonly readiness: Pick<ReadinessCache<{ vendors: VendorReadiness[] }>, "read">;
}

/** Another agent takes the mission's next turn, from where the last one left it. */
export function registerContinueOnLane({ handle }: RequestHandlers, desk: ReadinessDesk): void {
  handle("continueOnLane", (request) => continueOnLane(desk, request));
}

async function continueOnLane(
  desk: ReadinessDesk,
  { taskId, chatId, vendor }: ContinueOnLaneRequest,
): Promise<ContinueOnLaneResult> {
  // Has to come before the first await: taken later, it would hold a selection that may already
  // have changed.
  const requireSameChat = holdSelection(desk);
  const selected = desk.selection.chatId;
  const refused = (reason: string) => ({ ok: false, reason }) as const;
  if (!selected) return refused("Select a mission before continuing it on another lane.");
  // chatId may be left out, and then the selected mission is meant. If given, it has to name that
  // one.
  if (chatId && chatId !== selected) {
    return refused("That mission is not the selected one. Open it first, then continue it on another lane.");
  }
  await requireRendererTask(desk.client, selected, taskId);
  const lane = String(vendor ?? "").trim();
  if (!lane) return refused("Name the lane to continue on before dispatching a successor.");
  const chat = await requireActiveRendererChat(desk.client, selected);
  // The task may be within the chat's reach and still not be the one its next turn works on: with
  // a chat bound to 'T1', a request for 'T2' is refused here.
  if (chat.taskId !== taskId) {
    return refused(
      `This dock is showing task '${taskId}', but continuing on a lane files this mission's next turn, which ZOVA binds to its own task '${chat.taskId}'. The successor would cite a packet from a task it is not working on, so it is refused. Continue from the mission's own review, or dispatch this task directly.`,
    );
  }
  const { handoffs } = await desk.client.getTaskDetail(taskId);
  const built = buildLaneContinuation({ chatId: selected, vendor: lane, handoffs, ...readyVendorsOf(desk) });
  // Only a refusal carries a "reason" key, which tells it from a finished dispatch request.
  if ("reason" in built) return refused(built.reason);
  // Nothing is awaited between this check and the call below, so the selection cannot change in
  // between.
  requireSameChat("The selected mission changed before the continuation was filed.");
  const job = await desk.client.enqueueDispatch({ ...built, dispatchedBy: "operator" });
  return { ok: true, jobId: job.id, packetId: built.citedHandoffId, vendor: built.vendor };
}

/** While nobody can tell which agents are ready, the brain decides. */
function readyVendorsOf(desk: ReadinessDesk): { readyVendors?: string[] } {
  // Without a report the readyVendors key is left out altogether. An empty list would say
  // something else: that no vendor is ready.
  const readiness = desk.readiness.read().report;
  if (!readiness) return {};
  const preflight = buildCapabilityPreflight({ brain: { reachable: true }, readiness, runner: null });
  return { readyVendors: preflight.readiness.readyVendors };
}
