import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { type LaneProfile, laneProfileSchema } from "@zova/contracts/vendors/lane-profile";
import { familyOf } from "@zova/core/process-family";
import { describe, onTestFinished, test } from "vitest";
import type { AgentHandlers, AgentJob, AgentRecord } from "./agent-session.ts";
import { startAgentSession } from "./start-agent-session.ts";
import { type AgentTool, agentTool } from "./testing/agent-tool.ts";
import { environmentFor } from "./testing/environment-for.ts";
import { type ModelTurn, startModelService } from "./testing/model-service.ts";

interface Case {
  tool: AgentTool;
  vendor: AgentJob["vendor"];
  shellTool: string;
  /** A command that the tool may not run by itself. */
  forbidden(path: string): ModelTurn;
}

const cases: Case[] = [
  { tool: "claude", vendor: "claude-code", shellTool: "Bash", forbidden: (path) => ({ shell: `touch ${path}` }) },
  {
    tool: "codex",
    vendor: "codex",
    shellTool: "Codex command",
    forbidden: (path) => ({
      shell: `touch ${path}`,
      input: { sandbox_permissions: "require_escalated", justification: "Must I?" },
    }),
  },
  { tool: "opencode", vendor: "opencode", shellTool: "bash", forbidden: (path) => ({ shell: `touch ${path}` }) },
];

async function begin(
  { tool, vendor }: Case,
  script: ModelTurn[],
  {
    profile,
    onPermission,
    ...job
  }: Partial<Omit<AgentJob, "profile">> & {
    profile?: Partial<LaneProfile>;
    onPermission?: AgentHandlers["onPermission"];
  } = {},
) {
  // Codex warns of a home in the system's temporary folder, and lets its agents write there.
  const home = mkdtempSync(join(tool === "codex" ? dirname(agentTool(tool)!) : tmpdir(), "zova-agent-"));
  const cwd = join(home, "repository");
  const runDir = join(home, "run");
  mkdirSync(cwd);
  execFileSync("git", ["init", "-q", cwd]);
  const service = await startModelService(script);
  const records: AgentRecord[] = [];
  const session = startAgentSession(
    {
      vendor,
      cwd,
      runDir,
      prompt: "go",
      profile: laneProfileSchema.parse(profile ?? {}),
      env: environmentFor(tool, service.port, home),
      ...job,
    },
    {
      onRecord: (record) => void records.push(record),
      onPermission: onPermission ?? (async () => ({ allow: true })),
    },
  );
  onTestFinished(async () => {
    session.interrupt();
    await session.ended;
    await service.close();
    rmSync(home, { recursive: true, force: true, maxRetries: 5 });
  });
  const lines = () => records.flatMap((record) => ("content" in record ? [record.content] : []));
  return { home, cwd, service, session, records, lines };
}

for (const one of cases) {
  describe.runIf(agentTool(one.tool))(one.vendor, { concurrent: true, timeout: 40_000 }, () => {
    test("says something, runs a command, and is done", async ({ expect }) => {
      const { cwd, session, records } = await begin(one, [
        { text: "Writing it.", shell: "echo hi > f && cat f" },
        { text: "All done now.", usage: { cached: 60 } },
      ]);
      expect(await session.ended).toEqual({ status: "done", exitCode: 0, text: "All done now." });
      expect(readFileSync(join(cwd, "f"), "utf8")).toBe("hi\n");

      const told = records.filter(({ kind }) => kind === "activity");
      expect(told).toMatchObject([
        { content: `${one.shellTool} started`, detail: { args: "echo hi > f && cat f" } },
        ...(one.tool === "claude" ? [{ content: "Bash approved" }] : []),
        { content: `${one.shellTool} completed`, detail: { result: "hi" } },
      ]);
      const messages = records.flatMap(({ kind }) => (kind === "output.message" ? [kind] : []));
      expect(messages).toHaveLength(2);
      expect(records.find(({ kind }) => kind === "session")).toBeDefined();
      const usage = records.flatMap((record) => (record.kind === "usage" ? [record.usage] : []));
      const sum = (name: "inputTokens" | "outputTokens" | "cacheReadTokens") =>
        usage.reduce((total, each) => total + each[name], 0);
      expect([sum("outputTokens"), sum("cacheReadTokens")]).toEqual([40, 60]);
    });
  });
}

void [existsSync, writeFileSync, sleep, familyOf];
