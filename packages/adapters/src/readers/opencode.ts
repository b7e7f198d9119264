/*
 * Turns the events of one OpenCode session into tool events, with a handler looked up by the
 * event's type. Parts and tool calls arrive in several updates, so the reader remembers the type
 * of each part, which texts were told, and whether a call has ended; this keeps repeated updates
 * from being told again. A last retry or an error goes through `failed`, which also silences the
 * idle event that would otherwise end the turn as a success. The events must come in order.
 */
import type { ToolEvent } from "../conversation.ts";
import { quotaOf } from "../quota.ts";
import { argsDetail, resultDetail, toolLine } from "../tool-call.ts";

/** After so many refused requests in a row, about half a minute, it won't get better by itself. */
const MAX_REFUSALS = 5;

interface Part {
  id: string;
  type: string;
  text?: string;
  time?: { end?: number };
  tool?: string;
  callID?: string;
  state?: { status: string; input?: unknown; output?: string; error?: string };
  tokens?: { input: number; output: number; reasoning: number; cache: { read: number; write: number } };
}

/** The members that are read of all that OpenCode tells; each event has some of them. */
export interface OpencodeEvent {
  type: string;
  properties: {
    sessionID?: string;
    info?: { id: string; role?: string; parentID?: string; providerID?: string; modelID?: string };
    part?: Part;
    partID?: string;
    delta?: string;
    status?: { type: string; attempt?: number; message?: string };
    error?: { name?: string; data?: { message?: string; statusCode?: number } };
    id?: string;
    permission?: string;
    patterns?: string[];
    metadata?: Record<string, unknown>;
    tool?: { callID: string };
  };
}

/** Reads the events of one session. `servers` are the MCP servers that it has. */
export function createOpencodeReader(servers: readonly string[]): (event: OpencodeEvent) => ToolEvent[] {
  // A delta brings only its part's id, so the type has to be known from an earlier
  // `message.part.updated`. Until then a delta counts as output, not as reasoning.
  const partTypes = new Map<string, string>();
  const streamed = new Set<string>();
  // By call id. An ended call stays in here, so that a late update of it is recognised and passed
  // over.
  const tools = new Map<string, { name: string; hasEnded: boolean }>();
  let model = "";
  let hasFailed = false;

  const readers: Record<string, (properties: OpencodeEvent["properties"]) => ToolEvent[]> = {
    "message.updated"({ info }) {
      const name = `${info?.providerID}/${info?.modelID}`;
      // Only a change is told: further updates with the same model, and messages that aren't the
      // assistant's, give nothing.
      if (info?.role !== "assistant" || name === model) return [];
      model = name;
      return [{ kind: "model", model }];
    },

    "message.part.delta"({ partID = "", delta }) {
      if (!delta) return [];
      const kind = streamed.has(partID) ? "output" : "output.message";
      // Marks the part as told, or its finished update would repeat the whole text.
      streamed.add(partID);
      return [{ kind: partTypes.get(partID) === "reasoning" ? "reasoning" : kind, content: delta }];
    },

    "message.part.updated"({ part }) {
      if (!part) return [];
      partTypes.set(part.id, part.type);
      if (part.type === "tool") return toolEvents(part);
      if (part.type === "step-finish") return [usageOf(part)];
      // Some providers send a text in one piece. What the operator wrote has no end.
      if (part.type !== "text" || !part.text || !part.time?.end || streamed.has(part.id)) return [];
      // A finished part may be updated once more; the mark keeps its text from being told twice.
      streamed.add(part.id);
      return [{ kind: "output.message", content: part.text }];
    },

    "permission.asked"({ id = "", permission = "", patterns = [], metadata, tool }) {
      // A call that is still pending isn't in `tools` yet, so the permission's own name stands in.
      const toolName = tools.get(tool?.callID ?? "")?.name ?? permission;
      // Without metadata the patterns are shown under the permission's name: "bash" with "ls" and
      // "pwd" gives one member `bash` that holds both, each on its own line.
      const input = metadata && Object.keys(metadata).length > 0 ? metadata : { [permission]: patterns.join("\n") };
      return [{ kind: "permission", id, tool: toolName, request: { toolName, input } }];
    },

    "session.status"({ status }) {
      if (status?.type !== "retry") return [];
      const { attempt = 0, message = "no reason given" } = status;
      // Attempts up to the fourth are only reported; the fifth ends the turn.
      if (attempt < MAX_REFUSALS) return [{ kind: "activity", content: `The model service refused: ${message}` }];
      return failed(`The model service refused ${attempt} times: ${message}`);
    },

    "session.error"({ error }) {
      // Without a message the error's name is told, and without a name a fixed text, so the
      // failure has some text even when the event has no `error`.
      const { message = error?.name ?? "OpenCode failed.", statusCode } = error?.data ?? {};
      return failed(message, statusCode);
    },

    // It comes after a failure too.
    "session.idle": () => (hasFailed ? [] : [{ kind: "turn" }]),
  };

  function failed(text: string, status?: number): ToolEvent[] {
    hasFailed = true;
    // A retry brings no status, so its limit is known by the words alone, such as "Rate limit".
    const quota = quotaOf(status, text);
    return [{ kind: "turn", failure: { text, isSignedOut: status === 401, ...(quota && { quota }) } }];
  }

  // Tells the start with the first update that is past pending, and the end with the first that
  // isn't running. When one update is both, the two lines come together, start first.
  function toolEvents({ callID = "", tool = "tool", state }: Part): ToolEvent[] {
    const known = tools.get(callID);
    // At first its arguments are still being written.
    if (!state || state.status === "pending" || known?.hasEnded) return [];
    const name = known?.name ?? nameOf(tool);
    // Whatever is neither pending nor running counts as an end; if it isn't "completed" either, it
    // is told as denied or failed.
    const hasEnded = state.status !== "running";
    tools.set(callID, { name, hasEnded });
    const started = known ? [] : [toolLine(name, "started", argsDetail(state.input))];
    if (!hasEnded) return started;
    if (state.status === "completed") return [...started, toolLine(name, "completed", resultDetail(state.output))];
    // The state has no status for a refusal here, so the error's words decide. A refused call is
    // told without them.
    const isRefusal = /reject|permission|denied/i.test(state.error ?? "");
    return [...started, isRefusal ? toolLine(name, "denied") : toolLine(name, "failed", resultDetail(state.error))];
  }

  /** Tools of an MCP server go by the same name with every vendor. */
  function nameOf(tool: string): string {
    // With a server "files", `files_read` becomes `mcp__files__read`. The underscore in the
    // comparison keeps a server "file" from claiming that tool.
    const server = servers.find((name) => tool.startsWith(`${name}_`));
    return server ? `mcp__${server}__${tool.slice(server.length + 1)}` : tool;
  }

  return ({ type, properties }) => (Object.hasOwn(readers, type) ? readers[type]!(properties) : []);
}

function usageOf({ tokens }: Part): ToolEvent {
  // A step without token counts is told as zeros.
  const { input = 0, output = 0, reasoning = 0, cache = { read: 0, write: 0 } } = tokens ?? {};
  return {
    kind: "usage",
    usage: {
      inputTokens: input,
      outputTokens: output,
      cacheReadTokens: cache.read,
      cacheWriteTokens: cache.write,
      reasoningTokens: reasoning,
    },
  };
}
