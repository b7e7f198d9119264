import { join } from "node:path";
import { CustomAgentDefinition } from "@zova/contracts/agents/custom-agent";
import { z } from "zod";
import { readJsonFile } from "./read-json-file.ts";

/** The operator's own agents; one that can't be read doesn't hide the others. */
export function listCustomAgents(dataDir: string): CustomAgentDefinition[] {
  const stored = readJsonFile(join(dataDir, "custom-agents.json"), z.array(z.unknown())) ?? [];
  return stored.flatMap((agent) => CustomAgentDefinition.safeParse(agent).data ?? []);
}
