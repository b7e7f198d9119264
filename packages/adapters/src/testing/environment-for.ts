/*
 * Builds the variables under which a vendor's tool talks to the scripted model service instead of
 * a real one. Claude and Codex learn address and key from variables; opencode reads them from a
 * config file, which is written into the home first, so a call for opencode touches the disk.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { type AgentTool, agentTool } from "./agent-tool.ts";

/** The environment of an operator whose tool is signed in to the scripted model service; `home` is the test's own. */
export function environmentFor(tool: AgentTool, port: number, home: string): Record<string, string> {
  const address = `http://127.0.0.1:${port}`;
  if (tool === "opencode") writeProvider(join(home, ".config", "opencode", "opencode.json"), `${address}/v1`);
  return {
    HOME: home,
    PATH: `${dirname(agentTool(tool) ?? "")}:${process.env.PATH}`,
    ZOVA_DATA_DIR: join(home, "zova"),
    ...keys[tool](address),
  };
}

const keys: Record<AgentTool, (address: string) => Record<string, string>> = {
  claude: (address) => ({ ANTHROPIC_BASE_URL: address, ANTHROPIC_API_KEY: "made-up" }),
  codex: (address) => ({ OPENAI_BASE_URL: `${address}/v1`, CODEX_API_KEY: "made-up" }),
  opencode: () => ({}),
};

function writeProvider(path: string, baseURL: string): void {
  const provider = {
    npm: "@ai-sdk/openai-compatible",
    name: "Scripted",
    options: { baseURL, apiKey: "made-up" },
    models: { m1: { limit: { context: 100_000, output: 8000 } } },
  };
  mkdirSync(dirname(path), { recursive: true });
  // Named twice below, so that small side jobs reach the scripted service too.
  const model = "scripted/m1";
  writeFileSync(path, JSON.stringify({ model, small_model: model, provider: { scripted: provider } }));
}
