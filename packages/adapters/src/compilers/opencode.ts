import { join } from "node:path";
import { defaultDataDir } from "@zova/client/data-dir";
import { agentEnvironment } from "../agent-environment.ts";
import type { AgentJob } from "../agent-session.ts";
import { effortOf, extraArgsOf, isReadOnly, type Launch, modelOf, named, sessionToResume } from "../launch.ts";
import { readOpencodeProviders } from "../read-opencode-providers.ts";

export function compileOpencode(job: AgentJob): Launch {
  const { cwd, runDir, prompt, profile, instructions, env } = job;
  const configFile = join(runDir, "opencode.json");
  const instructionsFile = join(runDir, "instructions.md");
  const permission = permissionsOf(job);
  const config = JSON.stringify({
    ...readOpencodeProviders(env),
    autoupdate: false,
    share: "disabled",
    permission,
    mcp: Object.fromEntries(
      profile.mcpServers.map(({ name, command, args, env, url }) => [
        name,
        command
          ? { type: "local", command: [command, ...args], environment: env, enabled: true }
          : { type: "remote", url, enabled: true },
      ]),
    ),
    ...(instructions && { instructions: [instructionsFile] }),
  });
  return {
    file: "opencode",
    args: [
      ...["run", "--pure", "--format=json", "--thinking", `--dir=${cwd}`],
      // It tries a refused request again and again, and tells of it in its log alone.
      ...["--print-logs", "--log-level=ERROR"],
      ...extraArgsOf(job),
      ...named("--model", modelOf(job)),
      ...named("--variant", effortOf(job)),
      ...named("--session", sessionToResume(job)),
    ],
    stdin: prompt,
    env: {
      ...agentEnvironment("opencode", env),
      ...profile.env,
      OPENCODE_DISABLE_AUTOUPDATE: "1",
      OPENCODE_DISABLE_MODELS_FETCH: "1",
      OPENCODE_DISABLE_DEFAULT_PLUGINS: "1",
      OPENCODE_DISABLE_LSP_DOWNLOAD: "1",
      OPENCODE_DISABLE_PROJECT_CONFIG: "1",
      OPENCODE_CONFIG: configFile,
      OPENCODE_CONFIG_CONTENT: config,
      OPENCODE_PERMISSION: JSON.stringify(permission),
      // Lasting, since OpenCode puts packages of its own there at the first start.
      XDG_CONFIG_HOME: join(defaultDataDir(env), "agents", "opencode"),
    },
    files: [
      { path: configFile, content: config },
      ...(instructions ? [{ path: instructionsFile, content: instructions }] : []),
    ],
  };
}

/** Nobody can be asked while it runs, so each tool is either allowed or not there. */
function permissionsOf(job: AgentJob): Record<string, "allow" | "deny"> {
  const { profile } = job;
  const servers = profile.mcpServers.map(({ name }) => [`${name}_*`, "allow"]);
  const reading = { "*": "deny", read: "allow", glob: "allow", grep: "allow", list: "allow" };
  const writing = { external_directory: profile.sandbox === "full-access" ? "allow" : "deny" };
  const readsOnly = isReadOnly(job) || profile.permissionMode === "strict";
  return {
    ...(readsOnly ? reading : writing),
    ...Object.fromEntries(servers),
    ...Object.fromEntries(profile.deniedTools.map((tool) => [tool.toLowerCase(), "deny"])),
    task: "deny",
    question: "deny",
  };
}
