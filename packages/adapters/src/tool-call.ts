import { stripVTControlCharacters } from "node:util";
import type { ToolCallDetail } from "@zova/contracts/chat/stream-chunk";
import { redact } from "@zova/core/redact";
import type { AgentRecord } from "./agent-session.ts";

const ARGS_MAX = 2048;
const RESULT_MAX = 8192;

type ToolPhase = "started" | "completed" | "failed" | "denied" | "approved";

/** The stream's line for a step of a tool call. Only the tool's name is in it, so that no argument can pass for more. */
export function toolLine(tool: string, phase: ToolPhase, detail?: ToolCallDetail): AgentRecord {
  return { kind: "activity", content: `${toolName(tool)} ${phase}`, ...(detail && { detail }) };
}

/** What a tool was called with, as a person reads it: its one argument, or all of them. */
export function argsDetail(input: unknown): ToolCallDetail {
  const { command } = Object(input) as { command?: unknown };
  const values = Object.values(Object(input));
  const only = typeof command === "string" ? command : values.length === 1 ? values[0] : undefined;
  const text = shownText(typeof only === "string" ? only : values.length === 0 ? "" : JSON.stringify(input, null, 1));
  if (!text) return {};
  if (text.length <= ARGS_MAX) return { args: text };
  return { args: `${text.slice(0, ARGS_MAX)}…`, argsTruncated: true };
}

/** The end of what a tool gave back: that is where the outcome stands. */
export function resultDetail(result: string | undefined): ToolCallDetail {
  const text = shownText(result ?? "").trim();
  if (!text) return {};
  if (text.length <= RESULT_MAX) return { result: text };
  return { result: `…${text.slice(-RESULT_MAX)}`, resultTruncated: true };
}

/** An agent's text without terminal escapes and without the characters that hide or reorder text. */
export function plainText(text: string): string {
  return (
    stripVTControlCharacters(text)
      .replaceAll("\r\n", "\n")
      // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is taken out
      .replace(/[\0-\x08\x0b-\x1f\x7f-\x9f\u202a-\u202e\u2066-\u2069]/g, "")
  );
}

const shownText = (text: string) => redact(plainText(text));

function toolName(tool: string): string {
  const name = tool
    .replace(/[^\w. -]/g, "")
    .slice(0, 64)
    .trim();
  return /^\w/.test(name) ? name : "tool";
}
