import type { ToolCallDetail } from "@zova/contracts/chat/stream-chunk";
import { type ChatMessage, joinAssistantText } from "./chat-history.ts";

/** What a running turn said so far, from the main process's pushes. */
export type LiveLines = readonly ChatMessage[];

export function appendLiveAssistant(lines: LiveLines, text: string, mode: "delta" | "message" = "delta"): LiveLines {
  if (!text) return lines;
  const last = lines.at(-1);
  if (last?.role !== "assistant") return [...lines, { role: "assistant", text }];
  return [...lines.slice(0, -1), { role: "assistant", text: joinAssistantText(last.text, text, mode === "message") }];
}

export function appendLiveStatus(lines: LiveLines, line: string, detail?: ToolCallDetail): LiveLines {
  if (!line) return lines;
  return [...lines, { role: "status", text: line, ...(detail && { detail }) }];
}

/** What the stream will never hold: that a message didn't get through, or how the window saw its turn fail. */
export function failureLines(lines: LiveLines): LiveLines {
  const isFailure = ({ role, text }: ChatMessage) => role === "status" && text.startsWith("✗");
  return lines.some(isFailure) ? lines.filter((line) => line.role === "user" || isFailure(line)) : [];
}

/**
 * A running turn without live lines, such as one that a restart interrupted: what the stream holds of it stands in
 * for them.
 */
export function recoverLiveLines(history: readonly ChatMessage[]): {
  settled: readonly ChatMessage[];
  live: LiveLines;
} {
  const turnStart = Math.max(
    0,
    history.findLastIndex(({ role }) => role === "user"),
  );
  const live = history.slice(turnStart).map(({ seq: _, ...line }) => line);
  return { settled: history.slice(0, turnStart), live };
}
