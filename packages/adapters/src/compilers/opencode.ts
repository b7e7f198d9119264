/*
 * Turns a job into an `opencode serve` command that listens on the loopback address, with a
 * configuration made for the run. The prompt isn't part of the launch. The configuration goes into
 * a file and also into the environment, and the permissions have a variable of their own besides,
 * so all of them come from the same two values.
 */
import { randomBytes } from "node:crypto";
import { join } from "node:path";
import { defaultDataDir } from "@zova/client/data-dir";
import { agentEnvironment } from "../agent-environment.ts";
import type { AgentJob } from "../agent-session.ts";
import { isReadOnly, type Launch } from "../launch.ts";
import { readOpencodeProviders } from "../read-opencode-providers.ts";

export function compileOpencode(job: AgentJob): Launch {
  const { runDir, profile, env } = job;
  const configFile = join(runDir, "opencode.json");
  const permission = permissionsOf(job);
  // The providers are spread first, so that the keys below win should both name the same one.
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
  });
  return {
    file: "opencode",
    args: ["serve", "--pure", "--hostname=127.0.0.1", "--port=0"],
    stdin: "",
    env: {
      ...agentEnvironment("opencode", env),
      ...profile.env,
      OPENCODE_SERVER_PASSWORD: randomBytes(24).toString("hex"),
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
    files: [{ path: configFile, content: config }],
  };
}

/** What isn't named here is allowed. */
function permissionsOf(job: AgentJob): Record<string, "allow" | "ask" | "deny"> {
  const { mcpServers, deniedTools, permissionMode = "default" } = job.profile;
  const reading = { "*": "deny", read: "allow", glob: "allow", grep: "allow", list: "allow" } as const;
  // Only `auto-edits` spares the question about edits. The other modes, full auto included, get
  // `ask` here.
  const writing = {
    bash: "ask",
    edit: permissionMode === "auto-edits" ? "allow" : "ask",
    external_directory: "ask",
  } as const;
  // Later entries replace earlier ones: a denied `Bash` becomes `bash: deny` in place of `ask`.
  // The last two stand at the end so that they hold whatever the profile says.
  return {
    ...(isReadOnly(job) ? reading : writing),
    ...Object.fromEntries(mcpServers.map(({ name }) => [`${name}_*`, "allow"])),
    ...Object.fromEntries(deniedTools.map((tool) => [tool.toLowerCase(), "deny"])),
    task: "deny",
    question: "deny",
  };
}
