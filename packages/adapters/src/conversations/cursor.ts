/*
 * Reads Cursor's output line by line, turning tool calls into tool lines itself and passing other
 * records to the reader for Claude Code's format.
 */
import type { Conversation, ToolEvent } from "../conversation.ts";
import { readJsonLine } from "../read-json-line.ts";
import { createClaudeReader } from "../readers/claude.ts";
import { argsDetail, toolLine } from "../tool-call.ts";

type ClaudeRecord = Parameters<ReturnType<typeof createClaudeReader>["read"]>[0];

interface CursorToolCall {
  type: "tool_call";
  subtype: string;
  tool_call: Record<string, { args?: unknown; result?: Record<string, unknown> }>;
}

/** Cursor prints Claude Code's records, but for its tools. */
export function listenToCursor(): Conversation {
  const reader = createClaudeReader();
  return {
    readOutput(line) {
      const record = readJsonLine(line) as ClaudeRecord | CursorToolCall | undefined;
      if (!record) return [];
      return record.type === "tool_call" ? readToolCall(record as CursorToolCall) : reader.read(record as ClaudeRecord);
    },
  };
}

function readToolCall({ subtype, tool_call }: CursorToolCall): ToolEvent[] {
  // The first key names the tool: `shellToolCall` becomes `shell`. An empty record still gives a
  // line, under the name `tool`.
  const [name = "tool", call] = Object.entries(tool_call)[0] ?? [];
  const tool = name.replace(/ToolCall$/, "");
  if (subtype === "started") return [toolLine(tool, "started", argsDetail(call?.args))];
  const { rejected, error } = call?.result ?? {};
  // Whatever isn't `started` counts as an end. A rejection outranks an error, and a call without a
  // result counts as completed.
  return [toolLine(tool, rejected ? "denied" : error ? "failed" : "completed")];
}
