/*
 * Turns Codex's notifications into tool events. The returned function looks up a handler by the
 * notification's method and gives it the params; items go on to `started` and `ended`, which pass
 * over whatever `toolOf` doesn't name as a tool. Two things last between notifications: the ids of
 * items whose text was streamed, and the last known reset time of a full limit window, which a
 * failing turn needs later. A run therefore needs one reader that gets its notifications in order.
 */
import type { AgentRecord } from "../agent-session.ts";
import type { ToolEvent, TurnFailure } from "../conversation.ts";
import { fromSeconds, quota, quotaOf } from "../quota.ts";
import { argsDetail, resultDetail, toolLine } from "../tool-call.ts";

interface CodexItem {
  type: string;
  id: string;
  status?: string;
  command?: string;
  aggregatedOutput?: string | null;
  changes?: { path: string; diff?: string }[];
  server?: string;
  tool?: string;
  arguments?: unknown;
  result?: { content?: { text?: string }[] } | null;
  error?: { message: string } | null;
  text?: string;
  query?: string;
}

interface Tokens {
  inputTokens: number;
  cachedInputTokens: number;
  cacheWriteInputTokens?: number;
  outputTokens: number;
  reasoningOutputTokens: number;
}

interface TurnError {
  message: string;
  codexErrorInfo?: string | Record<string, { httpStatusCode?: number | null }> | null;
}

interface LimitWindow {
  usedPercent: number;
  resetsAt: number | null;
}

/** The members that are read of all that Codex tells; each notification has some of them. */
export interface CodexNotification {
  method: string;
  params?: {
    item?: CodexItem;
    itemId?: string;
    delta?: string;
    tokenUsage?: { last: Tokens };
    rateLimits?: { primary: LimitWindow | null; secondary: LimitWindow | null };
    turn?: { id: string; status: string; error: TurnError | null };
    error?: TurnError;
    willRetry?: boolean;
    toModel?: string;
  };
}

/** Reads what Codex tells of one run. */
export function createCodexReader(): (notification: CodexNotification) => ToolEvent[] {
  // Decides two things: whether a delta opens a message or continues one, and whether the
  // completed item still has to tell its text.
  const streamed = new Set<string>();
  // Kept from the updates of the limits, because a turn's error has no member for a reset time.
  let limitResetsAt: string | undefined;

  const readers: Record<string, (params: NonNullable<CodexNotification["params"]>) => ToolEvent[]> = {
    "item/agentMessage/delta"({ itemId = "", delta }) {
      if (!delta) return [];
      const kind = streamed.has(itemId) ? "output" : "output.message";
      streamed.add(itemId);
      return [{ kind, content: delta }];
    },
    "item/reasoning/summaryTextDelta": ({ delta }) => (delta ? [{ kind: "reasoning", content: delta }] : []),
    "item/started": ({ item }) => (item ? started(item) : []),
    "item/completed"({ item }) {
      // A message that was streamed goes on to `ended`, which finds no tool for its type and tells
      // nothing.
      if (item?.type === "agentMessage" && item.text && !streamed.has(item.id)) {
        return [{ kind: "output.message", content: item.text }];
      }
      return item ? ended(item) : [];
    },
    "model/rerouted": ({ toModel }) => (toModel ? [{ kind: "model", model: toModel }] : []),
    "thread/tokenUsage/updated": ({ tokenUsage }) => (tokenUsage ? [usageOf(tokenUsage.last)] : []),
    "account/rateLimits/updated"({ rateLimits }) {
      // The first window at 100 percent or more counts, the primary one before the secondary.
      const full = [rateLimits?.primary, rateLimits?.secondary].find((window) => window && window.usedPercent >= 100);
      // An update without a full window, or with no reset time for it, leaves the earlier time in
      // place.
      limitResetsAt = fromSeconds(full?.resetsAt) ?? limitResetsAt;
      return [];
    },
    // Tells only of errors that Codex will retry, as activity. The end of a turn is told by
    // `turn/completed` alone.
    error({ error, willRetry }) {
      return error && willRetry
        ? [{ kind: "activity", content: `Codex can't reach its model service: ${error.message}` }]
        : [];
    },
    "turn/completed"({ turn }) {
      // Any status but "completed" is a failure. Without an error the text names the status:
      // "interrupted" gives "Codex stopped: interrupted".
      if (turn?.status === "completed") return [{ kind: "turn" }];
      return [{ kind: "turn", failure: failureOf(turn?.error ?? { message: `Codex stopped: ${turn?.status}` }) }];
    },
  };

  function failureOf({ message, codexErrorInfo: info }: TurnError): TurnFailure {
    // Codex's own code is asked first; status and wording count only when it names no known limit.
    // The remembered reset time goes to `limitOf` alone, while `quotaOf` looks for one in the
    // message.
    const limit = limitOf(info, limitResetsAt) ?? quotaOf(statusIn(info), message);
    const isSignedOut = info === "unauthorized" || statusIn(info) === 401;
    return { text: message, isSignedOut, ...(limit && { quota: limit }) };
  }

  // Missing params become an empty object, so each handler has to bear the lack of any member.
  return ({ method, params = {} }) => (Object.hasOwn(readers, method) ? readers[method]!(params) : []);
}

function limitOf(info: TurnError["codexErrorInfo"], resetsAt: string | undefined) {
  if (info === "usageLimitExceeded") return quota("exhausted", "usage_limit", resetsAt);
  if (info === "rateLimitExceeded") return quota("limited", "rate_limit", resetsAt);
  if (info === "serverOverloaded") return quota("limited", "overloaded");
  // Goes by the ending, so several codes for spending can share this case.
  if (typeof info === "string" && info.endsWith("SpendLimitExceeded")) return quota("exhausted", "billing");
  return undefined;
}

/**
 * The info is a bare code or an object with a code as its key: `{ responseStreamConnectionFailed:
 * { httpStatusCode: 401 } }` gives 401. Only the first key is read. Null is an "object" to
 * `typeof` as well, hence the second check.
 */
const statusIn = (info: TurnError["codexErrorInfo"]) =>
  typeof info === "object" && info ? Object.values(info)[0]?.httpStatusCode : undefined;

/** What the stream calls an item, when it is a tool's call. */
function toolOf({ type, server, tool }: Pick<CodexItem, "type" | "server" | "tool">): string | undefined {
  if (type === "commandExecution") return "Codex command";
  if (type === "fileChange") return "Codex file change";
  // Server "files" and tool "read" give `mcp__files__read`, the same form that OpenCode's reader
  // builds.
  if (type === "mcpToolCall") return `mcp__${server}__${tool}`;
  if (type === "webSearch") return "WebSearch";
  if (type === "collabAgentToolCall") return "Codex native sub-agent";
  return undefined;
}

function started(item: CodexItem): AgentRecord[] {
  const tool = toolOf(item);
  return tool ? [toolLine(tool, "started", argsDetail(callOf(item)))] : [];
}

function ended(item: CodexItem): AgentRecord[] {
  const tool = toolOf(item);
  if (!tool) return [];
  // The operator's refusal is told apart from a failure, and without any output.
  if (item.status === "declined") return [toolLine(tool, "denied")];
  // The first of these that isn't null or undefined is taken, so an empty command output still
  // comes before an error.
  const output =
    item.aggregatedOutput ?? item.error?.message ?? item.result?.content?.map(({ text }) => text).join("\n");
  return [toolLine(tool, item.status === "failed" ? "failed" : "completed", resultDetail(output))];
}

function callOf({ command, changes, arguments: input, query }: CodexItem): unknown {
  // Takes off the shell around a command: `/bin/bash -lc 'npm test'` becomes `npm test`. It needs
  // a path before the shell's name and a closing quote at the very end; anything else stays as it
  // is. The `s` flag lets the inner command span several lines.
  if (command) return { command: command.replace(/^\S*\/(?:ba|z)?sh -lc '(.*)'$/s, "$1") };
  // Only the paths are told; the diffs are left out.
  if (changes) return { files: changes.map(({ path }) => path).join("\n") };
  return input ?? (query ? { query } : {});
}

/**
 * 1000 input tokens with 800 of them cached are told as 200 input and 800 cache-read tokens, so a
 * sum doesn't count the cache twice.
 */
function usageOf(last: Tokens): AgentRecord {
  return {
    kind: "usage",
    usage: {
      // Codex counts what came from the cache as input too.
      inputTokens: last.inputTokens - last.cachedInputTokens,
      outputTokens: last.outputTokens,
      cacheReadTokens: last.cachedInputTokens,
      cacheWriteTokens: last.cacheWriteInputTokens ?? 0,
      reasoningTokens: last.reasoningOutputTokens,
    },
  };
}
