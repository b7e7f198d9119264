import type { ToolEvent } from "../conversation.ts";
import { quotaOf } from "../quota.ts";
import { argsDetail, resultDetail, toolLine } from "../tool-call.ts";

/** The members that are read of all that OpenCode prints; each record has some of them. */
interface OpencodeRecord {
  type: string;
  sessionID?: string;
  part?: {
    text?: string;
    tool?: string;
    state?: { status: string; input?: unknown; output?: string; error?: string };
    reason?: string;
    tokens?: { input: number; output: number; reasoning: number; cache: { read: number; write: number } };
  };
  error?: { name?: string; data?: { message?: string; statusCode?: number } };
}

/** Reads the records of one run of OpenCode. Texts come whole, and tools when they are done. */
export function createOpencodeReader(servers: readonly string[]): (record: OpencodeRecord) => ToolEvent[] {
  let sessionId = "";

  const readers: Record<string, (record: OpencodeRecord) => ToolEvent[]> = {
    text: ({ part }) => (part?.text ? [{ kind: "output.message", content: part.text }] : []),
    reasoning: ({ part }) => (part?.text ? [{ kind: "reasoning", content: part.text }] : []),
    tool_use({ part }) {
      const { status, input, output, error = "" } = part?.state ?? { status: "error" };
      const tool = nameOf(part?.tool ?? "tool");
      const started = toolLine(tool, "started", argsDetail(input));
      if (status === "completed") return [started, toolLine(tool, "completed", resultDetail(output))];
      const isRefusal = /reject|permission|denied/i.test(error);
      return [started, isRefusal ? toolLine(tool, "denied") : toolLine(tool, "failed", resultDetail(error))];
    },
    step_finish({ part }) {
      const { input = 0, output = 0, reasoning = 0, cache = { read: 0, write: 0 } } = part?.tokens ?? {};
      const usage = {
        inputTokens: input,
        outputTokens: output,
        cacheReadTokens: cache.read,
        cacheWriteTokens: cache.write,
        reasoningTokens: reasoning,
      };
      // After any other reason another step follows, or a refusal ended the run.
      return [{ kind: "usage", usage }, ...(part?.reason === "stop" ? [{ kind: "turn" as const }] : [])];
    },
    error({ error }) {
      const { message = error?.name ?? "OpenCode failed.", statusCode } = error?.data ?? {};
      const quota = quotaOf(statusCode, message);
      return [{ kind: "turn", failure: { text: message, ...(quota && { quota }) } }];
    },
  };

  /** Tools of an MCP server go by the same name with every vendor. */
  function nameOf(tool: string): string {
    const server = servers.find((name) => tool.startsWith(`${name}_`));
    return server ? `mcp__${server}__${tool.slice(server.length + 1)}` : tool;
  }

  return (record) => {
    const events: ToolEvent[] = [];
    if (record.sessionID && record.sessionID !== sessionId) {
      sessionId = record.sessionID;
      events.push({ kind: "session", sessionId });
    }
    return [...events, ...(Object.hasOwn(readers, record.type) ? readers[record.type]!(record) : [])];
  };
}

/** After so many refused requests in a row, about half a minute, it won't get better by itself. */
const MAX_REFUSALS = 5;

/** Reads the log of one run, where alone it says that the model service refuses. */
export function createOpencodeLogReader(): { read(line: string): ToolEvent[]; worked(): void } {
  let refusals = 0;
  return {
    worked() {
      refusals = 0;
    },
    read(line) {
      if (!line.includes('message="stream error"') || line.includes("small=true")) return [];
      refusals += 1;
      const reason = /error\.error="(?:\w+: )?((?:[^"\\]|\\.)*)"/.exec(line)?.[1] ?? "no reason given";
      if (refusals < MAX_REFUSALS) return [{ kind: "activity", content: `The model service refused: ${reason}` }];
      const text = `The model service refused ${refusals} times: ${reason}`;
      const quota = quotaOf(undefined, reason);
      return [{ kind: "turn", failure: { text, ...(quota && { quota }) } }];
    },
  };
}
