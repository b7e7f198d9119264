/*
 * Gives a tool's raw name the title and icon that its card shows. A name that belongs to a server
 * is split first and titled by server or family plus tool; other names are looked up in lower case
 * among the agents' own tools. A name found nowhere becomes its own title, with an icon guessed
 * from words in it, so that an unknown tool still gets a usable card.
 */
import { clamp } from "./clamp.ts";

export type ToolIcon = "terminal" | "graph" | "brain" | "file" | "edit" | "crew" | "gate" | "step";

interface ToolName {
  title: string;
  icon: ToolIcon;
}

const TITLE_LENGTH = 96;

/** The agents' own tools, by lower-case name. */
const KNOWN_TOOLS = new Map<string, ToolName>([
  ["bash", { title: "Ran a shell command", icon: "terminal" }],
  ["bashoutput", { title: "Read command output", icon: "terminal" }],
  ["killshell", { title: "Stopped a shell", icon: "terminal" }],
  ["read", { title: "Read a file", icon: "file" }],
  ["write", { title: "Wrote a file", icon: "edit" }],
  ["edit", { title: "Edited a file", icon: "edit" }],
  ["multiedit", { title: "Edited a file", icon: "edit" }],
  ["apply_patch", { title: "Applied a patch", icon: "edit" }],
  ["applypatch", { title: "Applied a patch", icon: "edit" }],
  ["glob", { title: "Found files by name", icon: "file" }],
  ["grep", { title: "Searched file contents", icon: "file" }],
  ["toolsearch", { title: "Loaded tool schemas", icon: "file" }],
  ["task", { title: "Dispatched a subagent", icon: "crew" }],
  ["agent", { title: "Dispatched a subagent", icon: "crew" }],
  ["webfetch", { title: "Fetched a web page", icon: "file" }],
  ["websearch", { title: "Searched the web", icon: "file" }],
  ["todowrite", { title: "Updated the task list", icon: "step" }],
  ["notebookedit", { title: "Edited a notebook", icon: "file" }],
  ["codex command", { title: "Ran a Codex command", icon: "terminal" }],
  ["codex file change", { title: "Codex changed files", icon: "edit" }],
  ["codex native sub-agent", { title: "Codex ran a native sub-agent", icon: "crew" }],
]);

/**
 * The first match wins, so a name with both "command" and "dispatch" gets the terminal. These
 * icons count just for names that KNOWN_TOOLS lacks.
 */
const ICONS_BY_WORD: readonly [words: RegExp, icon: ToolIcon][] = [
  [/command/, "terminal"],
  [/file change/, "edit"],
  [/subagent|sub-agent|dispatch|delegate|crew/, "crew"],
];

/** ZOVA's own tools, by family. */
const ZOVA_FAMILIES: readonly { label: string; icon: ToolIcon; tools: RegExp }[] = [
  {
    label: "Code graph",
    icon: "graph",
    tools:
      /^(code_query|code_context|code_impact|repo_map|flow_scope|data_boundaries|review_diff|preflight_edit|shape_check)$/,
  },
  { label: "Shared memory", icon: "brain", tools: /^memory_/ },
  {
    label: "Crew",
    icon: "crew",
    tools:
      /^(dispatch|delegate|dispatch_status|interrupt|steer|set_fleet|fleet_status|assign_roles|crew_roles|peer_inbox|peer_message|read_stream|handoff_read)$/,
  },
  {
    label: "Governance",
    icon: "gate",
    tools: /^(check_approval|ship|raise_budget|budget_status|capability_preflight)$/,
  },
  { label: "ZOVA", icon: "brain", tools: /^/ },
];

/** What a tool call's card says, such as "Ran a shell command". */
export function describeTool(tool: string): ToolName {
  // Has to come before the lookup: the tool `read` of a server must not be titled like the agents'
  // own Read.
  const served = mcpParts(tool);
  if (served) {
    const { label, icon } = describeServer(served.server, served.tool);
    // The tool keeps its spelling here; describeServer lowers the case for its comparison alone.
    return { title: clamp(`${label} · ${served.tool}`, TITLE_LENGTH), icon };
  }
  // The keys of KNOWN_TOOLS are lower case, so "Bash" and "bash" find the same entry.
  const name = tool.toLowerCase();
  const icon = ICONS_BY_WORD.find(([words]) => words.test(name))?.[1] ?? "step";
  return KNOWN_TOOLS.get(name) ?? { title: clamp(tool, TITLE_LENGTH), icon };
}

/** "mcp__docs__search", and for our own servers "zova.memory_search" too. */
function mcpParts(name: string): { server: string; tool: string } | null {
  // The server part is lazy and ends at the first "__" that leaves a tool behind it:
  // "mcp__docs__find__all" gives docs and find__all. The dotted form is limited to two servers, so
  // that a dot in another tool's name doesn't split it.
  const parts = /^mcp__([\w.-]+?)__(.+)$/.exec(name) ?? /^(zova|gitnexus)\.(.+)$/i.exec(name);
  // Both patterns need at least one character in each group, so a match has its two parts.
  return parts && { server: parts[1]!, tool: parts[2]! };
}

function describeServer(server: string, tool: string): { label: string; icon: ToolIcon } {
  switch (server.toLowerCase()) {
    case "zova":
      // The last family's pattern matches every name, so find can't come back empty. That entry
      // must stay last, or it would hide the families after it: `memory_search` gets "Shared
      // memory", while a name that no other family lists gets "ZOVA".
      return ZOVA_FAMILIES.find(({ tools }) => tools.test(tool.toLowerCase()))!;
    case "gitnexus":
      return { label: "Code graph", icon: "graph" };
    default:
      // A server without a case of its own is labelled with its name as written, as in "docs ·
      // search".
      return { label: server, icon: "graph" };
  }
}
