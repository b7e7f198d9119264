/*
 * Holds a conversation with a running Claude Code in JSON lines. Ordinary records go to the
 * reader; a request for leave to use a tool becomes a permission event and is remembered by its id
 * until the answer arrives, which needs its input and tool use again.
 */
import { randomUUID } from "node:crypto";
import type { AgentJob } from "../agent-session.ts";
import type { Conversation, ToolLink } from "../conversation.ts";
import { readJsonLine } from "../read-json-line.ts";
import { createClaudeReader } from "../readers/claude.ts";

interface ToolQuestion {
  type: string;
  request_id: string;
  request: {
    subtype: string;
    tool_name: string;
    input: Record<string, unknown>;
    description?: string;
    tool_use_id: string;
  };
}

/** Claude Code with open ends: it takes messages and answers while it works. */
export function talkToClaude({ prompt }: AgentJob, { write }: ToolLink): Conversation {
  const reader = createClaudeReader();
  const questions = new Map<string, ToolQuestion["request"]>();

  const say = (messageId: string, content: string) =>
    write({ type: "user", uuid: messageId, message: { role: "user", content } });

  return {
    readOutput(line) {
      const record = readJsonLine(line) as Parameters<typeof reader.read>[0] | undefined;
      if (!record) return [];
      if (record.type !== "control_request") return reader.read(record);
      const { request_id: id, request } = record as unknown as ToolQuestion;
      // Other requests get an error at once. They are never remembered, so no later answer could
      // reply to them.
      if (request.subtype !== "can_use_tool") {
        const error = "ZOVA doesn't answer this.";
        write({ type: "control_response", response: { subtype: "error", request_id: id, error } });
        return [];
      }
      questions.set(id, request);
      const { tool_name: toolName, input, description: reason } = request;
      return [{ kind: "permission", id, tool: toolName, request: { toolName, input, reason } }];
    },
    talk: {
      // The command line doesn't carry the prompt, so it goes out as the first message, under a
      // new id.
      open: () => say(randomUUID(), prompt),
      send: say,
      answer(id, answer) {
        const question = questions.get(String(id));
        // An unknown id, or one answered before, writes nothing: each question gets at most one
        // reply.
        if (!question) return;
        questions.delete(String(id));
        if (!answer.allow) reader.refused(question.tool_use_id);
        const response = answer.allow
          ? { behavior: "allow", updatedInput: question.input }
          : { behavior: "deny", message: answer.message };
        write({ type: "control_response", response: { subtype: "success", request_id: id, response } });
      },
      interrupt: () => write({ type: "control_request", request_id: randomUUID(), request: { subtype: "interrupt" } }),
    },
  };
}
