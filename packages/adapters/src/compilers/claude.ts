import { join } from "node:path";
import { readOnlyShellPatterns } from "@zova/contracts/roles/crew-role";
import type { PermissionMode } from "@zova/contracts/vendors/lane-profile";
import { agentEnvironment } from "../agent-environment.ts";
import type { AgentJob } from "../agent-session.ts";
import {
  effortOf,
  extraArgsOf,
  isReadOnly,
  type Launch,
  mcpServersOf,
  modelOf,
  named,
  sessionToResume,
} from "../launch.ts";

/** Sub-agents would work unseen; the others wait for a person or a later moment that never comes in a job. */
const NEVER_TOOLS = [
  ...["Task", "Agent", "Workflow", "SendMessage", "ListAgents"],
  ...["AskUserQuestion", "EnterPlanMode", "EnterWorktree", "CronCreate", "ScheduleWakeup"],
];
const WRITING_TOOLS = ["Edit", "Write", "NotebookEdit"];
/** Would let an agent write that may only read. */
const RIGHTS_FLAGS = ["--allowedTools", "--allowed-tools", "--permission-mode", "--settings"];

/** Full auto asks as well: the session then answers by itself, since the tool's own bypass refuses to run as root. */
const modes: Record<PermissionMode, string> = {
  strict: "manual",
  default: "manual",
  "auto-edits": "acceptEdits",
  "full-auto": "acceptEdits",
};

export function compileClaude(job: AgentJob): Launch {
  const { profile, coordinator, runDir } = job;
  const mcpConfig = join(runDir, "claude-mcp.json");
  const servers = Object.entries(mcpServersOf(profile)).map(([name, server]) => [
    name,
    { type: "command" in server ? "stdio" : "http", ...server },
  ]);
  const readOnly = isReadOnly(job);
  const allowed = [
    ...profile.mcpServers.map(({ name }) => `mcp__${name}`),
    ...(coordinator ? [] : profile.allowedTools.filter((rule) => !readOnly || onlyReads(rule))),
  ];
  const denied = [
    ...NEVER_TOOLS,
    ...(readOnly ? WRITING_TOOLS : []),
    ...(coordinator ? ["Bash"] : []),
    ...profile.deniedTools,
  ];
  return {
    file: "claude",
    args: [
      "--strict-mcp-config",
      ...extraArgsOf(job, readOnly ? RIGHTS_FLAGS : []),
      ...["-p", "--verbose", "--include-partial-messages", "--replay-user-messages"],
      ...["--input-format=stream-json", "--output-format=stream-json", "--permission-prompt-tool=stdio"],
      // A repository's own settings could run commands. Only the operator's count.
      ...["--setting-sources=user", `--mcp-config=${mcpConfig}`],
      // Reading commands run in this mode; nobody is asked about the others.
      `--permission-mode=${readOnly ? "dontAsk" : modes[profile.permissionMode ?? "default"]}`,
      ...allowed.map((rule) => `--allowedTools=${rule}`),
      ...denied.map((rule) => `--disallowedTools=${rule}`),
      ...profile.addDirs.map((dir) => `--add-dir=${dir}`),
      ...named("--model", modelOf(job)),
      ...named("--effort", effortOf(job)),
      ...named("--resume", sessionToResume(job)),
      ...named("--append-system-prompt", instructionsFor(job)),
    ],
    env: {
      ...agentEnvironment("claude-code", job.env),
      ...profile.env,
      CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: "1",
      // A coordinator works with ZOVA's tools all the time: they needn't be searched for.
      ...(coordinator && { ENABLE_TOOL_SEARCH: "false" }),
    },
    files: [{ path: mcpConfig, content: JSON.stringify({ mcpServers: Object.fromEntries(servers) }) }],
  };
}

function onlyReads(rule: string): boolean {
  return /^(?:Read|Glob|Grep|WebFetch|WebSearch)\b/.test(rule) || readOnlyShellPatterns.includes(rule);
}

/** The tool itself reads the repository's instructions only along with its settings. */
function instructionsFor({ instructions }: AgentJob): string {
  const own = "If the repository has a CLAUDE.md or an AGENTS.md, read it first: it holds the project's instructions.";
  return instructions ? `${instructions}\n\n${own}` : own;
}
