/*
 * Turns a job into a single `kiro-cli chat` command and an agent definition written for that run.
 * The folder is checked first, and a job is refused where Kiro would pick up hooks, agents or
 * servers from it. The chosen tools are then both offered and allowed in the definition, because
 * nobody can be asked during the run.
 */
import { existsSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { agentEnvironment } from "../agent-environment.ts";
import type { AgentJob } from "../agent-session.ts";
import { extraArgsOf, isReadOnly, type Launch, mcpServersOf, modelOf, named } from "../launch.ts";

const AGENT = "zova";

export function compileKiro(job: AgentJob): Launch {
  const { cwd, runDir, prompt, instructions, profile, env } = job;
  const foreign = foreignKiroFiles(cwd);
  if (foreign) {
    throw new Error(`Kiro would run what this folder's ${foreign} says. Remove it, or let another agent do the work.`);
  }
  // Lies in the run's own folder and becomes KIRO_HOME, so `--agent` finds the definition written
  // below.
  const home = join(runDir, "kiro");
  const tools = [
    ...ownTools(job).filter((tool) => !profile.deniedTools.includes(tool)),
    ...profile.mcpServers.map(({ name }) => `@${name}`),
  ];
  const agent = {
    name: AGENT,
    description: "Works for ZOVA",
    prompt: instructions,
    tools,
    allowedTools: tools,
    mcpServers: mcpServersOf(profile),
  };
  return {
    file: "kiro-cli",
    args: [
      "chat",
      "--no-interactive",
      "--agent",
      AGENT,
      ...extraArgsOf(job),
      ...named("--model", modelOf(job)),
      "--",
      prompt,
    ],
    env: { ...agentEnvironment("kiro", env), ...profile.env, KIRO_HOME: home },
    stdin: "",
    files: [{ path: join(home, "agents", `${AGENT}.json`), content: JSON.stringify(agent) }],
  };
}

/** Kiro can't ask the operator: it runs commands only where he allowed them all, and is refused them elsewhere. */
function ownTools(job: AgentJob): string[] {
  // Comes first, so a job that may only read gets no shell even in full auto.
  if (isReadOnly(job)) return ["read"];
  return job.profile.permissionMode === "full-auto" ? ["read", "write", "shell"] : ["read", "write"];
}

/** What Kiro would take from the folder, whatever agent it runs. Empty directories do no harm. */
export function foreignKiroFiles(cwd: string): string | undefined {
  const directories = [join(".kiro", "hooks"), join(".kiro", "agents")];
  // The check for existence must come first: readdirSync throws on a missing directory.
  const full = directories.find((name) => existsSync(join(cwd, name)) && readdirSync(join(cwd, name)).length > 0);
  const servers = join(".kiro", "settings", "mcp.json");
  return full ?? (existsSync(join(cwd, servers)) ? servers : undefined);
}
