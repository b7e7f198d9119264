import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { type AgentTool, agentTool } from "@zova/adapters/testing/agent-tool";
import { environmentFor } from "@zova/adapters/testing/environment-for";
import { type ModelTurn, startModelService } from "@zova/adapters/testing/model-service";
import { type RunningBrain, startTestRunner } from "./test-runner.ts";

/** A runner whose agents are a vendor's real tool, which speaks to a scripted model. The workspace becomes a repository. */
export async function startRealCrew(
  brain: RunningBrain & { workspace: string },
  tool: AgentTool,
  script: readonly ModelTurn[],
) {
  // Codex warns of a home in the system's temporary folder.
  const home = mkdtempSync(join(tool === "codex" ? dirname(agentTool(tool) ?? "") : tmpdir(), "zova-real-"));
  const service = await startModelService(script);
  const git = (...args: string[]) => execFileSync("git", ["-C", brain.workspace, ...args]);
  git("init", "-q");
  git("-c", "user.name=me", "-c", "user.email=me@here", "commit", "-q", "--allow-empty", "-m", "Begin");
  const env = { ...environmentFor(tool, service.port, home), ZOVA_FAKE_VENDOR: "1", ZOVA_AUTO_CONTINUE: "1" };
  const runner = await startTestRunner(brain, env);
  return {
    service,
    async stop() {
      await runner.stop();
      await service.close();
      rmSync(home, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
