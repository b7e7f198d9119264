/*
 * Defines the turn that a fake model serves and the reply made from it, and writes that reply in
 * two wire formats. Each writer takes the same turn and returns a whole body beside the matching
 * list of stream events. Ids, usage and stop reason are worked out once per reply and used in
 * both, so a streaming and a non-streaming reader see the same answer.
 */
import { randomUUID } from "node:crypto";

export interface ToolCall {
  name: string;
  namespace?: string;
  /** Text is a free-form call, such as Codex's `exec`. */
  input: object | string;
}

export interface ServedTurn {
  text: string | undefined;
  calls: ToolCall[];
  usage: { input: number; output: number; cached: number };
}

export interface WireReply {
  whole: object;
  /**
   * An event is a plain string where the stream needs a bare marker instead of an object, as with
   * `[DONE]`.
   */
  events: (string | { type?: string; [field: string]: unknown })[];
}

export const newId = (prefix: string) => `${prefix}_${randomUUID().replaceAll("-", "")}`;

/** The text in two pieces, as a service would stream it. */
export function pieces(text: string): string[] {
  // Rounding up gives the first piece the odd character: "hello" becomes "hel" and "lo". A single
  // character leaves an empty second half, which the filter drops, and empty text yields no
  // pieces.
  const middle = Math.ceil(text.length / 2);
  return [text.slice(0, middle), text.slice(middle)].filter(Boolean);
}

/** Claude Code's dialect. */
export function messages({ text, calls, usage: { input, output, cached } }: ServedTurn, model: string): WireReply {
  const usage = {
    input_tokens: input,
    output_tokens: output,
    cache_read_input_tokens: cached,
    cache_creation_input_tokens: 0,
  };
  const content = [
    ...(text ? [{ type: "text" as const, text }] : []),
    ...calls.map((call) => ({ type: "tool_use" as const, id: newId("toolu"), name: call.name, input: call.input })),
  ];
  // One call is enough to make the turn stop for tools, even when it also has text.
  const stop_reason = calls.length > 0 ? "tool_use" : "end_turn";
  const message = { id: newId("msg"), type: "message", role: "assistant", model, stop_sequence: null };
  const blocks = content.flatMap((block, index) => {
    // A block opens empty and its deltas fill it. Repeating the text or input here would give a
    // reader that joins the deltas the content twice.
    const start = block.type === "text" ? { ...block, text: "" } : { ...block, input: {} };
    const deltas =
      block.type === "text"
        ? pieces(block.text).map((piece) => ({ type: "text_delta", text: piece }))
        : [{ type: "input_json_delta", partial_json: JSON.stringify(block.input) }];
    return [
      { type: "content_block_start", index, content_block: start },
      ...deltas.map((delta) => ({ type: "content_block_delta", index, delta })),
      { type: "content_block_stop", index },
    ];
  });
  return {
    whole: { ...message, content, stop_reason, usage },
    events: [
      { type: "message_start", message: { ...message, content: [], stop_reason: null, usage } },
      ...blocks,
      { type: "message_delta", delta: { stop_reason, stop_sequence: null }, usage },
      { type: "message_stop" },
    ],
  };
}

/** The dialect of a provider that OpenCode is configured with. */
export function chatCompletions({ text, calls, usage }: ServedTurn, model: string): WireReply {
  // `index` tells parallel calls apart. Arguments are always JSON text here, so a string input
  // arrives with quotes around it.
  const tool_calls = calls.map((call, index) => ({
    index,
    id: newId("call"),
    type: "function",
    function: { name: call.name, arguments: JSON.stringify(call.input) },
  }));
  const total = {
    prompt_tokens: usage.input,
    completion_tokens: usage.output,
    total_tokens: usage.input + usage.output,
    prompt_tokens_details: { cached_tokens: usage.cached },
  };
  const finish_reason = calls.length > 0 ? "tool_calls" : "stop";
  // Missing text becomes an empty string, and `tool_calls` is left out entirely when there are
  // none.
  const message = { role: "assistant", content: text ?? "", ...(calls.length > 0 && { tool_calls }) };
  const head = { id: newId("chatcmpl"), created: 0, model };
  const chunk = (delta: object, finish: string | null) => ({
    ...head,
    object: "chat.completion.chunk",
    choices: [{ index: 0, delta, finish_reason: finish }],
  });
  // The stream has one chunk with the full message, then an empty one with the finish reason and
  // usage, then the end marker.
  return {
    whole: { ...head, object: "chat.completion", choices: [{ index: 0, message, finish_reason }], usage: total },
    events: [chunk(message, null), { ...chunk({}, finish_reason), usage: total }, "[DONE]"],
  };
}
