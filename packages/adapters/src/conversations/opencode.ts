import type { AgentJob } from "../agent-session.ts";
import type { Conversation } from "../conversation.ts";
import { readJsonLine } from "../read-json-line.ts";
import { createOpencodeLogReader, createOpencodeReader } from "../readers/opencode.ts";

export function listenToOpencode({ profile }: AgentJob): Conversation {
  const read = createOpencodeReader(profile.mcpServers.map(({ name }) => name));
  const log = createOpencodeLogReader();
  return {
    readOutput(line) {
      const record = readJsonLine(line) as Parameters<typeof read>[0] | undefined;
      if (!record) return [];
      log.worked();
      return read(record);
    },
    readError: log.read,
  };
}
