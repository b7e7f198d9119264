import type { StreamChunk } from "@zova/contracts/chat/stream-chunk";
import { CHAT_LANE } from "@zova/contracts/chat/stream-chunk";
import type { ChatMessage } from "@zova/contracts/jobs/job-assignment";
import { wasStopped, withoutBudgetMarker } from "@zova/contracts/jobs/terminal-outcome";
import { onJobEnded } from "../jobs/end-job.ts";
import type { Store } from "../storage/store.ts";
import { appendChunks } from "../streams/streams.ts";

const MOST_MESSAGES = 20;
const MOST_LENGTH = 24_000;
/** More than the longest conversation that is kept has, however finely it was streamed. */
const MOST_CHUNKS = 4000;
const REASON_LENGTH = 2000;

type Line = Pick<StreamChunk, "kind" | "content">;

/** The window tells why a message got no answer only until the next one, so the chat keeps it, in the same words. */
onJobEnded((store, job) => {
  const { id, taskId, capabilityMode, status, result } = job;
  if (capabilityMode !== "orchestrator" || status === "done") return;
  const told = withoutBudgetMarker(result ?? "").slice(-REASON_LENGTH);
  const reason = wasStopped(job) ? "The turn was stopped." : told.trim();
  const content = `✗ ${reason || "This turn was cut off."}`;
  appendChunks(store, taskId, [{ kind: "milestone", content, laneId: CHAT_LANE }], id);
});

/** The end of what was said in the chat, without what belongs to the given run. */
export function readConversation(store: Store, chatId: string, withoutRunId: string): ChatMessage[] {
  const lines = store.all<Line>(
    `SELECT kind, content FROM stream_chunks
     WHERE task_id = ? AND run_id IS NOT ? AND kind IN ('user.message', 'output.message', 'output', 'milestone')
     ORDER BY seq DESC LIMIT ${MOST_CHUNKS}`,
    [chatId, withoutRunId],
  );
  return newestWithin(foldLines(lines.reverse()));
}

function foldLines(lines: readonly Line[]): ChatMessage[] {
  const messages: ChatMessage[] = [];
  for (const { kind, content } of lines) {
    const last = messages.at(-1);
    if (kind === "user.message") messages.push({ speaker: "operator", text: content.replace(/^\[you\] /, "") });
    else if (kind === "milestone") messages.push({ speaker: "event", text: content });
    else if (last?.speaker !== "orchestrator") messages.push({ speaker: "orchestrator", text: content });
    else last.text += kind === "output.message" ? `\n\n${content}` : content;
  }
  return messages;
}

function newestWithin(messages: readonly ChatMessage[]): ChatMessage[] {
  const kept: ChatMessage[] = [];
  let room = MOST_LENGTH;
  for (const message of messages.slice(-MOST_MESSAGES).reverse()) {
    if (room <= 0) break;
    kept.unshift({ ...message, text: message.text.slice(-room) });
    room -= message.text.length;
  }
  return kept;
}
