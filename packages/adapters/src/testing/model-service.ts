import { once } from "node:events";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout as sleep } from "node:timers/promises";
import { parseJson } from "@zova/client/parse-json";
import { chatCompletions, messages, type ServedTurn, type ToolCall, type WireReply } from "./model-wire.ts";
import { responses } from "./model-wire-responses.ts";

/** What the model says next. One turn is taken by each request that offers tools; the last one repeats. */
export interface ModelTurn {
  text?: string;
  /** A command for the tool's own shell, whatever the tool calls it. */
  shell?: string;
  /** A call of an MCP server's tool: "server/tool". */
  mcp?: string;
  /** A call by the very name of the tool. */
  tool?: string;
  /** What `mcp` or `tool` is called with; with `shell`, what is sent beside the command. */
  input?: object | string;
  error?: { status: number; type?: string; message?: string };
  delayMs?: number;
  usage?: Partial<ServedTurn["usage"]>;
}

interface ModelRequest {
  path: string;
  // biome-ignore lint/suspicious/noExplicitAny: each vendor's own dialect, looked at by tests alone
  body: any;
  /** Every tool that the request offers. */
  tools: string[];
}

export interface ModelService {
  port: number;
  requests: ModelRequest[];
  /** Whether the last request says so. A test that compared the request itself would print all of it when it fails. */
  heard(what: RegExp): boolean;
  /** Begins anew at the first turn. */
  setScript(script: readonly ModelTurn[]): void;
  close(): Promise<void>;
}

const dialects: Record<string, (turn: ServedTurn, model: string) => WireReply> = {
  "/messages": messages,
  "/responses": responses,
  "/chat/completions": chatCompletions,
};

/** Stands in for the vendors' model services on loopback, so that their real tools run without an account. */
export async function startModelService(first: readonly ModelTurn[]): Promise<ModelService> {
  const requests: ModelRequest[] = [];
  let script = first;
  let next = 0;

  const server = createServer(async (request, response) => {
    const parts: Buffer[] = [];
    for await (const part of request) parts.push(part);
    const path = request.url?.split("?")[0] ?? "";
    const body = (parseJson(Buffer.concat(parts).toString()) ?? {}) as ModelRequest["body"];
    const tools = offeredTools(body);
    requests.push({ path, body, tools });

    if (path.endsWith("/count_tokens")) return sendJson(response, 200, { input_tokens: 100 });
    if (path.endsWith("/models")) return sendJson(response, 200, { object: "list", data: [], models: [] });
    const dialect = Object.entries(dialects).find(([end]) => path.endsWith(end))?.[1];
    if (!dialect) return sendJson(response, 404, { error: { type: "not_found_error", message: path } });

    // Titles and summaries take no turn.
    const turn: ModelTurn = tools.length === 0 ? { text: "ok" } : (script[Math.min(next++, script.length - 1)] ?? {});
    if (turn.delayMs) await sleep(turn.delayMs, undefined, { ref: false });
    if (turn.error) {
      const { status, type = "api_error", message = "scripted error" } = turn.error;
      return sendJson(response, status, { type: "error", error: { type, code: type, message } });
    }
    const served = { text: turn.text, calls: callsOf(turn, tools), usage: { ...ordinaryUsage, ...turn.usage } };
    const reply = dialect(served, body.model);
    if (!body.stream) return sendJson(response, 200, reply.whole);
    sendEvents(response, reply.events);
  });
  // Codex first tries a WebSocket; this answer sends it to plain HTTP at once.
  server.on("upgrade", (_, socket) => socket.end("HTTP/1.1 426 Upgrade Required\r\ncontent-length: 0\r\n\r\n"));
  server.listen(0, "127.0.0.1");
  await once(server, "listening");

  return {
    port: (server.address() as AddressInfo).port,
    requests,
    heard: (what) => what.test(JSON.stringify(requests.at(-1)?.body)),
    setScript(turns) {
      script = turns;
      next = 0;
      requests.length = 0;
    },
    async close() {
      server.close();
      server.closeAllConnections();
      await once(server, "close");
    },
  };
}

const ordinaryUsage = { input: 100, output: 20, cached: 0 };

/** Codex nests tools in namespaces, and hands them to its newest models as an input item. */
function offeredTools(body: ModelRequest["body"]): string[] {
  const late = Array.isArray(body.input)
    ? body.input.filter((item: { type: string }) => item.type === "additional_tools")
    : [];
  const all = [...(body.tools ?? []), ...late.flatMap((item: { tools: unknown[] }) => item.tools)];
  return all.flatMap((tool) => [
    tool.name ?? tool.function?.name ?? tool.type,
    ...(tool.tools ?? []).map((inner: { name: string }) => inner.name),
  ]);
}

function callsOf({ shell, mcp, tool, input = {} }: ModelTurn, offered: readonly string[]): ToolCall[] {
  if (shell !== undefined) return [shellCall(shell, Object(input), offered)];
  if (mcp !== undefined) return [mcpCall(mcp, input, offered)];
  return tool === undefined ? [] : [{ name: tool, input }];
}

function shellCall(command: string, more: object, offered: readonly string[]): ToolCall {
  if (offered.includes("exec")) return codeCall("exec_command", { cmd: command, ...more });
  if (offered.includes("exec_command")) return { name: "exec_command", input: { cmd: command, ...more } };
  return { name: offered.includes("Bash") ? "Bash" : "bash", input: { command, description: "scripted", ...more } };
}

function mcpCall(path: string, input: object | string, offered: readonly string[]): ToolCall {
  const [server = "", tool = ""] = path.split("/");
  if (offered.includes("exec")) return codeCall(`mcp__${server}__${tool}`, input);
  if (offered.includes(`mcp__${server}`)) return { name: tool, namespace: `mcp__${server}`, input };
  if (offered.includes(`${server}_${tool}`)) return { name: `${server}_${tool}`, input };
  return { name: `mcp__${server}__${tool}`, input };
}

/** Some models of Codex have one tool, which runs JavaScript that calls the others. */
function codeCall(name: string, input: object | string): ToolCall {
  return { name: "exec", namespace: "functions", input: `text(await tools.${name}(${JSON.stringify(input)}))` };
}

function sendJson(response: ServerResponse, status: number, value: unknown) {
  response.writeHead(status, { "content-type": "application/json" });
  response.end(JSON.stringify(value));
}

function sendEvents(response: ServerResponse, events: WireReply["events"]) {
  response.writeHead(200, { "content-type": "text/event-stream", "cache-control": "no-cache" });
  for (const event of events) {
    if (typeof event !== "string" && event.type) response.write(`event: ${event.type}\n`);
    response.write(`data: ${typeof event === "string" ? event : JSON.stringify(event)}\n\n`);
  }
  response.end();
}
