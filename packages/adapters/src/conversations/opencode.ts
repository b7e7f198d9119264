import { once } from "node:events";
import { get, type IncomingMessage } from "node:http";
import type { AgentJob } from "../agent-session.ts";
import type { Conversation, ToolEvent, ToolLink } from "../conversation.ts";
import { effortOf, modelOf, sessionToResume } from "../launch.ts";
import { readLines } from "../read-lines.ts";
import { createOpencodeReader, type OpencodeEvent } from "../readers/opencode.ts";

/** OpenCode as a server on loopback: it streams its words, takes messages while it works, and asks for leave. */
export function talkToOpencode(job: AgentJob, { emit, env }: ToolLink): Conversation {
  const read = createOpencodeReader(job.profile.mcpServers.map(({ name }) => name));
  const resume = sessionToResume(job);
  const turn = { model: modelRecord(modelOf(job)), variant: effortOf(job), system: job.instructions };
  const headers = {
    authorization: `Basic ${Buffer.from(`opencode:${env.OPENCODE_SERVER_PASSWORD}`).toString("base64")}`,
    "content-type": "application/json",
  };
  let address = "";
  let markBegun = () => {};
  const begun = new Promise<void>((resolve) => {
    markBegun = resolve;
  });
  let sessionId = "";
  /** In their order: the messages that were sent, and the ids that OpenCode gave them. */
  const sent: string[] = [];
  const given: string[] = [];
  let answered = 0;

  async function post(path: string, body: object): Promise<unknown> {
    const response = await fetch(address + path, { method: "POST", headers, body: JSON.stringify(body) });
    const text = await response.text();
    if (!response.ok) throw new Error(`OpenCode refused ${path}: ${text.slice(0, 500)}`);
    return text && JSON.parse(text);
  }

  function prompt(messageId: string, text: string): Promise<unknown> {
    sent.push(messageId);
    return post(`/session/${sessionId}/prompt_async`, { ...turn, parts: [{ type: "text", text }] });
  }

  async function begin(): Promise<void> {
    const events = get(`${address}/event`, { headers });
    const [response]: IncomingMessage[] = await once(events, "response");
    // With a title of its own it needn't ask a model for one.
    sessionId = resume ?? ((await post("/session", { title: "ZOVA" })) as { id: string }).id;
    await emit([{ kind: "session", sessionId }]);
    await prompt("", job.prompt);
    // When it breaks off, the server is gone: its exit tells the rest.
    follow(response!).catch(() => {});
  }

  async function follow(events: IncomingMessage): Promise<void> {
    for await (const line of readLines(events)) {
      if (line.startsWith("data: ")) await emit(readEvent(JSON.parse(line.slice("data: ".length))));
    }
  }

  function readEvent(event: OpencodeEvent): ToolEvent[] {
    const { sessionID, info } = event.properties;
    if (sessionID !== sessionId) return [];
    if (event.type !== "message.updated" || !info) return read(event);
    if (info.role === "user" && !given.includes(info.id)) given.push(info.id);
    // An answer to a message is one to all before it.
    const taken = sent.slice(answered, given.indexOf(info.parentID ?? "") + 1);
    answered += taken.length;
    return [...taken.map((messageId): ToolEvent => ({ kind: "taken", messageId })), ...read(event)];
  }

  const fail = (error: unknown) => emit([{ kind: "turn", failure: { text: String(error) } }]);
  /** The server may be gone already, which its exit tells. */
  const quietly = (request: Promise<unknown>) => void request.catch(() => {});

  return {
    readOutput(line) {
      const [, found] = /listening on (http:\/\/127\.0\.0\.1:\d+)/.exec(line) ?? [];
      if (!found || address) return [];
      address = found;
      begin().then(markBegun, fail);
      return [];
    },
    // A server doesn't end by itself.
    endPatienceMs: 100,
    talk: {
      open() {},
      send: (messageId, text) => void begun.then(() => prompt(messageId, text)).catch(fail),
      answer: (id, answer) =>
        quietly(
          post(
            `/permission/${id}/reply`,
            answer.allow ? { reply: "once" } : { reply: "reject", message: answer.message },
          ),
        ),
      interrupt: () => quietly(post(`/session/${sessionId}/abort`, {})),
    },
  };
}

/** What stands behind the first slash may have more of them. */
function modelRecord(model: string | undefined) {
  if (!model) return undefined;
  const [providerID, ...rest] = model.split("/");
  return { providerID, modelID: rest.join("/") };
}
