import { parseJson } from "@zova/client/parse-json";
import type { StreamChunk, ToolCallDetail } from "@zova/contracts/chat/stream-chunk";
import { CheckoutStageProgress } from "@zova/contracts/jobs/checkout-stage";

/** Marks the operator's own messages in a chat's stream. */
export const USER_PREFIX = "[you] ";
const OPERATOR_LANE = "zova-chat";

export interface ChatMessage {
  role: "user" | "assistant" | "status";
  text: string;
  /** Of the newest record in it. A live line has none: the stream doesn't hold it yet. */
  seq?: number;
  timestamp?: string;
  /** Of a tool call, on status lines only. */
  detail?: ToolCallDetail;
}

/** A chat's conversation as far as its stream was read. */
export interface ChatHistory {
  messages: readonly ChatMessage[];
  lastSeq: number;
}

export function emptyHistory(): ChatHistory {
  return { messages: [], lastSeq: 0 };
}

/** Folds a page into the history; records that it holds already are passed over. */
export function reduceChunks(history: ChatHistory, page: readonly StreamChunk[]): ChatHistory {
  const fresh = page.filter((chunk) => chunk.seq > history.lastSeq).sort((a, b) => a.seq - b.seq);
  const newest = fresh.at(-1);
  if (!newest) return history;
  const messages = [...history.messages];
  for (const chunk of fresh) {
    const message = chunkToMessage(chunk);
    if (!message) continue;
    const last = messages.at(-1);
    if (message.role === "assistant" && last?.role === "assistant") {
      const text = joinAssistantText(last.text, message.text, chunk.kind === "output.message");
      messages[messages.length - 1] = { ...message, text };
    } else {
      messages.push(message);
    }
  }
  return { messages, lastSeq: newest.seq };
}

export function chunkToMessage(chunk: StreamChunk): ChatMessage | null {
  const { content, seq, timestamp } = chunk;
  if (!content.trim()) return null;
  const origin = timestamp ? { seq, timestamp } : { seq };
  if (chunk.kind === "user.message" && chunk.laneId === OPERATOR_LANE && content.startsWith(USER_PREFIX)) {
    return { role: "user", text: content.slice(USER_PREFIX.length), ...origin };
  }
  if (chunk.kind === "checkout.stage") {
    const text = checkoutLine(content);
    return text ? { role: "status", text, ...origin } : null;
  }
  if (!isStatus(chunk)) return { role: "assistant", text: content, ...origin };
  const detail = messageDetail(chunk.detail);
  return { role: "status", text: content, ...origin, ...(detail && { detail }) };
}

/** What was got ready for a worker. That it began says nothing that its end won't say. */
function checkoutLine(content: string): string | null {
  const progress = CheckoutStageProgress.safeParse(parseJson(content)).data;
  if (!progress || progress.status === "started") return null;
  const { stage, status, tail = "" } = progress;
  return status === "done" ? stage : `✗ ${stage} ${tail}`.trim();
}

export function messageDetail(detail: ToolCallDetail | undefined): ToolCallDetail | undefined {
  const { args, argsTruncated, result, resultTruncated } = detail ?? {};
  if (!args && !result) return undefined;
  return {
    ...(args && { args, argsTruncated: argsTruncated === true }),
    ...(result && { result, resultTruncated: resultTruncated === true }),
  };
}

/** A paragraph starts after a blank line; anything else continues the text. */
export function joinAssistantText(earlier: string, text: string, startsParagraph: boolean): string {
  const separator = startsParagraph && earlier && !earlier.endsWith("\n") ? "\n\n" : "";
  return earlier + separator + text;
}

/** What a page holds from before the running turn, whose own records the live lines show. */
export function settledHistoryChunks(page: readonly StreamChunk[], runId: string | null): StreamChunk[] {
  if (!runId) return [];
  const turnStart = page.findIndex((chunk) => chunk.runId === runId);
  return turnStart === -1 ? [...page] : page.slice(0, turnStart);
}

function isStatus({ kind, content }: StreamChunk): boolean {
  return ["activity", "milestone", "gate"].includes(kind) || (kind === "output" && isLegacyControlPlaneOutput(content));
}

/** Older runners wrote this notice as if the agent had said it. */
function isLegacyControlPlaneOutput(content: string): boolean {
  return content.trim() === "Codex capability preflight completed";
}
