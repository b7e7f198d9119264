/*
 * Serves the windows' requests about a chat's crew: roles, coordination between agents, and which
 * agents are alive. Each handler runs inside whileSelected, which ties the answer to the chat
 * selected at the start. The reads also go through orReason, which turns a failure into an
 * "unavailable" answer with a reason and, from its status, whether a retry makes sense. The
 * assignment of roles skips orReason, so its failures aren't translated there.
 */
import { ZovaApiHttpError } from "@zova/client/api-error";
import type { CrewRolePin, Unavailable } from "../shared/requests.ts";
import { requireSelectedRendererChat } from "./renderer-chat-scope.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import type { ChatDesk } from "./selected-chat.ts";
import { captureSelectedChatFence } from "./selected-chat-fence.ts";

/** Who does what in the selected chat. Where a read fails, the window shows why and what it knows by itself. */
export function registerCrewTopology({ handle }: RequestHandlers, desk: ChatDesk): void {
  /** An answer that comes after the operator turned to another chat is withheld. */
  const whileSelected = async <Answer>(chatId: string, doing: string, ask: () => Promise<Answer>) => {
    // Checked before the fence is made and before the brain is asked, so a request for another
    // chat costs no call.
    const requestedChatId = requireSelectedRendererChat(desk.selection.chatId, chatId);
    const fence = captureSelectedChatFence({ requestedChatId, readSelection: () => desk.selection });
    const fenced = await fence.run(ask, `The selected chat changed while ${doing}.`);
    return fenced.ok ? fenced.value : fenced.unavailable;
  };

  handle("crewRoles", ({ chatId }) =>
    whileSelected(chatId, "roles were loading", () =>
      orReason("Role assignment is not available in this brain build.", () => desk.client.getCrewRoles(chatId)),
    ),
  );

  handle("assignCrewRoles", ({ chatId, roles, pinned }) =>
    whileSelected(chatId, "roles were being assigned", async () => ({
      status: "ok",
      ...(await desk.client.assignCrewRoles({ chatId, roles, ...crewRolePinRequest(pinned) })),
    })),
  );

  handle("coordination", ({ chatId, missionId }) =>
    whileSelected(chatId, "coordination was loading", async () => {
      // Answered without asking the brain, as there is no mission to ask about.
      if (!missionId) return { status: "unavailable", reason: "No mission has been dispatched in this chat yet." };
      return orReason("Agent-to-agent coordination is not available in this brain build.", async () => {
        // The messages are an extra: if they fail, an empty list takes their place and the
        // snapshot is still shown. If the snapshot fails, the whole read does, and orReason
        // explains it.
        const [snapshot, messages] = await Promise.all([
          desk.client.getCoordination({ chatId, missionId }),
          desk.client.listPeerMessages({ chatId, missionId }).catch(() => []),
        ]);
        // Tells "no messages" from "messages not shown": an empty list with a messageCount of 3
        // gives true, with 0 it gives false.
        return { snapshot, messages, messagesOmitted: messages.length === 0 && snapshot.messageCount > 0 };
      });
    }),
  );

  handle("liveAgents", ({ chatId }) =>
    whileSelected(chatId, "the live-agent snapshot was loading", () =>
      orReason("This brain build doesn't tell which agents are alive.", async () => ({
        snapshot: await desk.client.getLiveAgents(chatId),
      })),
    ),
  );
}

/** The operator's pins as the brain takes them: the last one for a role counts. */
function crewRolePinRequest(pins: readonly CrewRolePin[]) {
  // Object.fromEntries keeps the last entry of a repeated key, so with two pins for one role the
  // later model and effort stand in `models`. An empty model or effort is sent as null.
  return {
    pinned: pins.map(({ role, vendor }) => ({ role, vendor })),
    models: Object.fromEntries(
      pins.map(({ role, model, effort }) => [role, { model: model || null, effort: effort || null }]),
    ),
  };
}

/** A brain of an older version may have outlived an update: what it doesn't know yet is `missing`. */
async function orReason<Answer extends object>(
  missing: string,
  read: () => Promise<Answer>,
): Promise<({ status: "ok" } & Answer) | Unavailable> {
  try {
    return { status: "ok", ...(await read()) };
  } catch (error) {
    // An error that isn't an HTTP answer is taken as a brain out of reach, which may pass, so it
    // is retryable.
    if (!(error instanceof ZovaApiHttpError)) {
      const reason = `Could not reach the brain: ${(error as Error).message}`;
      return { status: "unavailable", reason, retryable: true };
    }
    // 404 and 501 mean that this brain lacks the read, and asking again won't help. Of the rest,
    // 503, 429 and 408 are worth a retry, while 403 is not.
    const { status } = error;
    if (status === 404 || status === 501) return { status: "unavailable", reason: missing, retryable: false };
    const retryable = status >= 500 || status === 429 || status === 408;
    return { status: "unavailable", reason: `The brain answered ${status} for this read.`, retryable };
  }
}
