/*
 * Turns the records of one Claude Code run into tool events, one record at a time. `read`
 * announces a changed session id, drops what a sub-agent said, and hands the rest to the handler
 * named after the record's type. The handlers share state in the closure: tool names wait there
 * for their results, the ids of streamed messages keep a text from being told twice, and a
 * rejected limit waits for the failure that the last record tells. A run therefore needs one
 * reader that gets its records in order.
 */
import type { AgentRecord } from "../agent-session.ts";
import type { ToolEvent, TurnFailure } from "../conversation.ts";
import { fromSeconds, quota, quotaOf } from "../quota.ts";
import { argsDetail, resultDetail, toolLine } from "../tool-call.ts";

interface Content {
  type: string;
  text?: string;
  id?: string;
  name?: string;
  input?: unknown;
  tool_use_id?: string;
  is_error?: boolean;
  content?: string | { text?: string }[];
}

/** The members that are read of all that Claude Code prints; each record has some of them. */
interface ClaudeRecord {
  type: string;
  subtype?: string;
  session_id?: string;
  parent_tool_use_id?: string | null;
  uuid?: string;
  isReplay?: boolean;
  tool_use_id?: string;
  message?: { id?: string; model?: string; content?: string | Content[] };
  event?: {
    type: string;
    message?: { id: string };
    content_block?: { type: string };
    delta?: { type: string; text?: string; thinking?: string };
  };
  error_status?: number | null;
  retry_delay_ms?: number;
  rate_limit_info?: { status?: string; resetsAt?: number };
  is_error?: boolean;
  result?: string;
  errors?: string[];
  api_error_status?: number | null;
  usage?: Partial<
    Record<"input_tokens" | "output_tokens" | "cache_read_input_tokens" | "cache_creation_input_tokens", number>
  >;
}

interface ClaudeReader {
  read(record: ClaudeRecord): ToolEvent[];
  /** The operator refused this call: what comes back for it is a denial, no fault of the tool. */
  refused(toolUseId: string): void;
}

/** Reads the records of one run of Claude Code. */
export function createClaudeReader(): ClaudeReader {
  // Filled by `tool_use` blocks and read for `tool_result` blocks, which are matched by the call's
  // id alone.
  const tools = new Map<string, string>();
  // Filled from two sides, by `refused` and by a `permission_denied` record. The id must be here
  // before the result is read, or the call is told as failed or completed.
  const denied = new Set<string>();
  const streamed = new Set<string>();
  let sessionId = "";
  let model = "";
  let beginsMessage = true;
  // Undefined means that no limit was rejected. A rejection without a known time still leaves a
  // string here, and `failureOf` relies on that difference.
  let limitResetsAt: string | undefined;

  const readers: Record<string, (record: ClaudeRecord) => ToolEvent[]> = {
    system({ subtype, tool_use_id, error_status, retry_delay_ms = 0 }) {
      if (subtype === "permission_denied" && tool_use_id) denied.add(tool_use_id);
      if (subtype !== "api_retry") return [];
      // It would try for minutes.
      if (error_status === 401)
        return [{ kind: "turn", failure: { text: "The model service refused the sign-in.", isSignedOut: true } }];
      const reason = error_status ? `refused (${error_status})` : "can't be reached";
      // Rounded up: 1200 ms is told as 2 s.
      const seconds = Math.ceil(retry_delay_ms / 1000);
      return [{ kind: "activity", content: `The model service ${reason}; next try in ${seconds} s` }];
    },

    stream_event({ event }) {
      if (event?.type === "message_start" && event.message) streamed.add(event.message.id);
      // A new block makes the next text open a message of its own; the deltas after that one are
      // plain `output`.
      if (event?.type === "content_block_start") beginsMessage = true;
      const { text, thinking } = event?.delta ?? {};
      if (thinking) return [{ kind: "reasoning", content: thinking }];
      if (!text) return [];
      const kind = beginsMessage ? "output.message" : "output";
      beginsMessage = false;
      return [{ kind, content: text }];
    },

    assistant({ message }) {
      const events: ToolEvent[] = [];
      // The tool itself speaks under this name, about failures that its last record tells again.
      if (message?.model === "<synthetic>") return events;
      if (message?.model && message.model !== model) {
        model = message.model;
        events.push({ kind: "model", model });
      }
      for (const { type, id = "", name = "", input, text } of contentOf(message?.content)) {
        // When the message's start came through the stream, its deltas have told the text already.
        // Tool calls are told from here in both cases.
        if (type === "text" && text && !streamed.has(message?.id ?? ""))
          events.push({ kind: "output.message", content: text });
        if (type !== "tool_use") continue;
        tools.set(id, name);
        events.push(toolLine(name, "started", argsDetail(input)));
      }
      return events;
    },

    user({ message, isReplay, uuid }) {
      // A replayed message is only confirmed under its uuid; its content isn't searched for tool
      // results.
      if (isReplay && uuid) return [{ kind: "taken", messageId: uuid }];
      const results = contentOf(message?.content).filter(({ type }) => type === "tool_result");
      return results.map(({ tool_use_id: id = "", is_error, content }): AgentRecord => {
        const tool = tools.get(id) ?? "tool";
        // Asked before `is_error`, so a denied call is never told as a failure of the tool, and
        // the text that came back is left out.
        if (denied.has(id)) return toolLine(tool, "denied");
        return toolLine(tool, is_error ? "failed" : "completed", resultDetail(textOf(content)));
      });
    },

    rate_limit_event({ rate_limit_info: info }) {
      if (info?.status === "rejected") limitResetsAt = fromSeconds(info.resetsAt) ?? "";
      return [];
    },

    result(record) {
      return [
        {
          kind: "usage",
          usage: {
            inputTokens: record.usage?.input_tokens ?? 0,
            outputTokens: record.usage?.output_tokens ?? 0,
            cacheReadTokens: record.usage?.cache_read_input_tokens ?? 0,
            cacheWriteTokens: record.usage?.cache_creation_input_tokens ?? 0,
            reasoningTokens: 0,
          },
        },
        // Some failures call themselves a success; this flag alone tells.
        { kind: "turn", ...(record.is_error && { failure: failureOf(record) }) },
      ];
    },
  };

  function failureOf({ result, errors = [], subtype, api_error_status: status }: ClaudeRecord): TurnFailure {
    // `||` lets an empty `result` fall through to the errors, and an empty list of errors to the
    // subtype.
    const text = result || errors.join("\n") || `Claude Code stopped: ${subtype}`;
    // A rejection that was announced earlier outweighs status and wording: a 429 that would be
    // "limited" by itself becomes an exhausted usage limit.
    const limit =
      limitResetsAt === undefined
        ? quotaOf(status, text)
        : quota("exhausted", "usage_limit", limitResetsAt || undefined);
    return { text, isSignedOut: status === 401, ...(limit && { quota: limit }) };
  }

  return {
    read(record) {
      const events: ToolEvent[] = [];
      // Stands before the check for sub-agents, so a record of theirs can announce the session
      // too.
      if (record.session_id && record.session_id !== sessionId) {
        sessionId = record.session_id;
        events.push({ kind: "session", sessionId });
      }
      // A sub-agent's words are no answer to the operator.
      if (record.parent_tool_use_id) return events;
      // The check for an own member keeps a type such as "constructor" from reaching what every
      // object inherits.
      return [...events, ...(Object.hasOwn(readers, record.type) ? readers[record.type]!(record) : [])];
    },
    refused: (toolUseId) => void denied.add(toolUseId),
  };
}

/**
 * Content that is a plain string has no blocks, so it counts as empty here.
 */
const contentOf = (content: string | Content[] | undefined) => (Array.isArray(content) ? content : []);

function textOf(content: Content["content"]): string {
  return typeof content === "string" ? content : (content ?? []).map(({ text }) => text ?? "").join("\n");
}
