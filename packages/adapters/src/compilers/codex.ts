import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { defaultDataDir } from "@zova/client/data-dir";
import { MCP_SERVER_NAME } from "@zova/contracts/tools/mcp-name";
import { agentEnvironment } from "../agent-environment.ts";
import type { AgentJob } from "../agent-session.ts";
import { extraArgsOf, isReadOnly, type Launch, mcpServersOf } from "../launch.ts";

export function compileCodex(job: AgentJob): Launch {
  const { cwd, env, profile } = job;
  const home = codexHome(env);
  const signIn = join(env.CODEX_HOME || join(env.HOME || homedir(), ".codex"), "auth.json");
  const servers = Object.entries(mcpServersOf(profile)).map(([name, server]) => [
    `mcp_servers.${tomlKey(name)}`,
    // Codex begins without the tools of a server that isn't up yet, unless it is required.
    { ...server, default_tools_approval_mode: "approve", required: name === MCP_SERVER_NAME },
  ]);
  const settings = {
    ...modelSettings(profile.rawConfig),
    ...Object.fromEntries(servers),
    "features.multi_agent": false,
    "features.multi_agent_v2": false,
    "agents.enabled": false,
    sandbox_mode: isReadOnly(job) ? "read-only" : sandboxes[profile.sandbox ?? "workspace-write"],
    "sandbox_workspace_write.writable_roots": profile.addDirs,
    // Unsaid, Codex trusts the folder by itself, and then starts the servers that the repository names.
    projects: { [cwd]: { trust_level: "untrusted" } },
    ...(env.OPENAI_BASE_URL && { openai_base_url: env.OPENAI_BASE_URL }),
  };
  return {
    file: "codex",
    args: [
      "app-server",
      ...extraArgsOf(job),
      ...Object.entries(settings).flatMap(([key, value]) => ["-c", `${key}=${toToml(value)}`]),
    ],
    env: { ...agentEnvironment("codex", env), ...profile.env, CODEX_HOME: home },
    files: [
      { path: join(home, "config.toml"), content: QUIET },
      // Linked, not copied: a sign-in that is renewed must reach both.
      ...(existsSync(signIn) ? [{ path: join(home, "auth.json"), linkTo: signIn }] : []),
    ],
  };
}

/** Codex keeps its sessions here, so that a later job can go on with one. */
export function codexHome(env: NodeJS.ProcessEnv): string {
  return join(defaultDataDir(env), "agents", "codex");
}

/** Else it calls its maker's servers at every start. */
const QUIET = `check_for_update_on_startup = false
[analytics]
enabled = false
[features]
plugins = false
daemon_auto_start = false
`;

const sandboxes = {
  "read-only": "read-only",
  "workspace-write": "workspace-write",
  "full-access": "danger-full-access",
} as const;

/** Of the vendor's own settings those about the model: others could start programs or lift the sandbox. */
function modelSettings(rawConfig: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(rawConfig).filter(([key, value]) => /^model_[a-z_]+$/.test(key) && typeof value !== "object"),
  );
}

const tomlKey = (name: string) => (/^[\w-]+$/.test(name) ? name : JSON.stringify(name));

/** JSON's texts, numbers, flags and lists are TOML as well; only its records are written another way. */
function toToml(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(toToml).join(", ")}]`;
  if (typeof value !== "object" || value === null) return JSON.stringify(value);
  const members = Object.entries(value).map(([key, member]) => `${JSON.stringify(key)} = ${toToml(member)}`);
  return `{ ${members.join(", ")} }`;
}
