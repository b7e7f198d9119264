/*
 * Answers the request to fork the selected mission from one of its steps. The fields are trimmed
 * and required, the source job is fetched and its task checked against the selected chat, and only
 * then does the client file the fork. A throw on the way becomes an { ok: false } result in the
 * handler's catch.
 */
import type { VendorId } from "@zova/contracts/vendors/vendor-id";
import type { ForkMissionRequest, ForkMissionResult } from "../shared/requests.ts";
import { requireRendererTask } from "./renderer-chat-scope.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import { type ChatDesk, holdSelection } from "./selected-chat.ts";

/** A new mission that starts from what an ended step of this one knew. */
export function registerMissionFork({ handle }: RequestHandlers, desk: ChatDesk): void {
  handle("forkMission", (request) =>
    forkMissionFromStep(desk, request).catch((error: Error) => ({
      ok: false,
      reason: error.message.trim() || "The fork was refused, and no reason was returned.",
    })),
  );
}

async function forkMissionFromStep(desk: ChatDesk, request: ForkMissionRequest): Promise<ForkMissionResult> {
  const requireSameChat = holdSelection(desk);
  const { chatId } = desk.selection;
  if (!chatId) throw new Error("Select a mission before forking one of its steps.");
  // A missing field becomes "" here, so it is refused like a blank one; an empty title is left out
  // of the fork call.
  const [sourceJobId, brief, title] = [request.sourceJobId, request.brief, request.title].map((text) =>
    String(text ?? "").trim(),
  );
  if (!sourceJobId || !brief) throw new Error("A fork names its source step and carries a brief.");
  const source = await desk.client.getDispatchJob(sourceJobId);
  await requireRendererTask(desk.client, chatId, source.taskId);
  // The selection can change during the two awaits above, so this has to run after them and before
  // the fork is filed.
  requireSameChat("The selected mission changed before the fork was filed.");
  // The brain knows which agents there are.
  const vendor = request.vendor as VendorId;
  const { chat, task, job } = await desk.client.forkMission({ sourceJobId, brief, vendor, ...(title && { title }) });
  return { ok: true, chatId: chat.id, chatTitle: chat.title, taskId: task.id, jobId: job.id, vendor };
}
