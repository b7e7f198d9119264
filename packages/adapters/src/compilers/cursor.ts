import { join } from "node:path";
import { agentEnvironment } from "../agent-environment.ts";
import type { AgentJob } from "../agent-session.ts";
import { extraArgsOf, isReadOnly, type Launch, mcpServersOf, modelOf, named, sessionToResume } from "../launch.ts";

/** Cursor has no switch for its sub-agents; a hook that refuses does it, also when it can't be run. */
const HOOKS = {
  version: 1,
  hooks: { preToolUse: [{ matcher: "Task", command: "exit 2", failClosed: true }] },
};
/** Cursor runs the hooks of these files, which belong to another tool. */
const FOREIGN_HOOKS = ["settings.json", "settings.local.json"];

export function compileCursor(job: AgentJob): Launch {
  const { cwd, prompt, instructions, profile, env } = job;
  return {
    file: "cursor-agent",
    args: [
      ...["-p", "--output-format=stream-json"],
      ...extraArgsOf(job),
      ...(isReadOnly(job) ? ["--mode=ask"] : []),
      // Its own name for "asks for nothing"; given only to jobs that the operator allowed it.
      ...(profile.permissionMode === "full-auto" ? ["--force"] : []),
      ...named("--model", modelOf(job)),
      ...named("--resume", sessionToResume(job)),
      ...["--", instructions ? `${instructions}\n\n${prompt}` : prompt],
    ],
    env: { ...agentEnvironment("cursor", env), ...profile.env },
    stdin: "",
    files: [],
    borrowed: [
      { path: join(cwd, ".cursor", "hooks.json"), content: JSON.stringify(HOOKS) },
      { path: join(cwd, ".cursor", "mcp.json"), content: JSON.stringify({ mcpServers: mcpServersOf(profile) }) },
      ...FOREIGN_HOOKS.map((name) => ({ path: join(cwd, ".claude", name), content: '{"hooks":{}}' })),
    ],
  };
}
