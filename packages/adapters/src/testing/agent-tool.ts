import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";

export type AgentTool = "claude" | "codex" | "opencode";

const installed = join(process.env.XDG_CACHE_HOME ?? join(homedir(), ".cache"), "zova-agent-tools");

/** Where `tools/install-agent-tools.js` put a vendor's real tool, if it did. */
export function agentTool(name: AgentTool): string | undefined {
  const path = join(installed, "node_modules", ".bin", name);
  return existsSync(path) ? path : undefined;
}
