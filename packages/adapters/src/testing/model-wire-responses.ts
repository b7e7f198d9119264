/*
 * Builds one model reply in two forms, the finished object and the events that stream it. The
 * output items are made once and shared by both forms, so an item keeps the same id in its
 * opening, text and closing events and in the finished reply.
 */
import { newId, pieces, type ServedTurn, type ToolCall, type WireReply } from "./model-wire.ts";

/** Codex's dialect. */
export function responses({ text, calls, usage: { input, output, cached } }: ServedTurn, model: string): WireReply {
  const items = [...(text ? [messageItem(text)] : []), ...calls.map(callItem)];
  const usage = {
    input_tokens: input,
    input_tokens_details: { cached_tokens: cached },
    output_tokens: output,
    output_tokens_details: { reasoning_tokens: 0 },
    total_tokens: input + output,
  };
  const response = { id: newId("resp"), object: "response", model, status: "in_progress", output: [] };
  const whole = { ...response, status: "completed", output: items, usage };
  // Each item is opened, filled and closed before the next one starts, with `output_index` as its
  // place in `items`. Only a message gets text deltas; a call already carries its full input when
  // it is added.
  const streamed = items.flatMap((item, output_index) => [
    { type: "response.output_item.added", output_index, item: { ...item, status: "in_progress" } },
    ...(item.type === "message" ? pieces(text ?? "") : []).map((delta) => ({
      type: "response.output_text.delta",
      item_id: item.id,
      output_index,
      content_index: 0,
      delta,
    })),
    { type: "response.output_item.done", output_index, item },
  ]);
  return {
    whole,
    events: [{ type: "response.created", response }, ...streamed, { type: "response.completed", response: whole }],
  };
}

function messageItem(text: string) {
  const content = [{ type: "output_text", text, annotations: [] }];
  return { type: "message", id: newId("msg"), role: "assistant", status: "completed", content };
}

function callItem({ name, namespace, input }: ToolCall) {
  const call = { id: newId("fc"), call_id: newId("call"), name, status: "completed", ...(namespace && { namespace }) };
  // Text input stays raw, while an object becomes JSON text: `{ a: 1 }` is sent as `{"a":1}`.
  return typeof input === "string"
    ? { type: "custom_tool_call", ...call, input }
    : { type: "function_call", ...call, arguments: JSON.stringify(input) };
}
