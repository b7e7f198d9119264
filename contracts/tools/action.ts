/** What a tool call does to the workspace, as far as its name and arguments tell. */
export type ToolActionClass =
  { class: "read"; path?: string } | { class: "edit"; path: string } | { class: "network" } | { class: "test" };

/**
 * Null, a missing value and an empty string count alike for command and path. The default for
 * checkCommands covers a missing list but not null, which the type rules out.
 */
interface ToolCall {
  toolName: string;
  command?: string | null;
  path?: string | null;
  checkCommands?: readonly string[];
}

const READ_TOOLS = new Set(["Read", "Glob", "Grep"]);
const EDIT_TOOLS = new Set(["Edit", "Write", "MultiEdit", "NotebookEdit"]);
const NETWORK_TOOLS = new Set(["WebFetch", "WebSearch"]);

export function classifyToolAction({ toolName, command, path, checkCommands = [] }: ToolCall): ToolActionClass | null {
  // A read tool that comes with a command isn't taken for a read. It matches none of the later
  // branches either and ends as null. An empty path is left out of the result, not returned as "".
  if (READ_TOOLS.has(toolName) && !command) return path ? { class: "read", path } : { class: "read" };
  // An edit has to name its file, so a missing or blank path falls through to null. Trimming
  // serves the test alone: the path is returned as it was given, outer spaces included.
  if (EDIT_TOOLS.has(toolName) && path?.trim()) return { class: "edit", path };
  if (NETWORK_TOOLS.has(toolName)) return { class: "network" };
  // Holds the trimmed command for Bash, and otherwise a falsy value that skips the comparison
  // below. A blank command is falsy as well, so a blank check command can't match it.
  const run = toolName === "Bash" && command?.trim();
  // The whole command must equal a check, apart from outer spaces. With the check "npm test", the
  // command " npm test " is a test, but "npm test && ls" is not and yields null.
  if (run && checkCommands.some((check) => check.trim() === run)) return { class: "test" };
  // Null means that the call couldn't be classified, not that it does nothing.
  return null;
}
