import { spawn } from "node:child_process";
import { StringDecoder } from "node:string_decoder";

interface GitOptions {
  timeoutMs?: number;
  /** Anything beyond is counted, not kept. */
  maxBytes?: number;
  env?: Record<string, string>;
}

export interface GitOutput {
  text: string;
  totalBytes: number;
}

// A repository may come from anywhere, and an agent can write its configuration: nothing that it names may run.

/** Its hooks, and a program that watches its files. */
const NO_PROGRAMS = ["-c", "core.hooksPath=/dev/null", "-c", "core.fsmonitor=false", "-c", "diff.submodule=short"];
/** What is missing would be fetched, by a program of the repository's choice. */
const NO_FETCH = { GIT_ALLOW_PROTOCOL: "", GIT_NO_LAZY_FETCH: "1" };
/** Commands that send files through the repository's filters, with what keeps them out of its submodules. */
const FILTERING: Readonly<Record<string, readonly string[]>> = {
  // Has no such option: whoever adds names the submodules to leave out.
  add: [],
  diff: ["--ignore-submodules=dirty"],
  reset: ["--no-recurse-submodules"],
  status: ["--ignore-submodules=dirty"],
};

/** Runs git in a folder, and with it only programs that the operator set up for all repositories. Rejects with git's own words. */
export async function git(
  cwd: string,
  [command, ...args]: readonly [string, ...string[]],
  options: GitOptions = {},
): Promise<GitOutput> {
  const outside = FILTERING[command];
  if (!outside) return run(cwd, [command, ...args], options);
  const env = { ...(await withoutOwnFilters(cwd)), ...options.env };
  return run(cwd, [command, ...outside, ...args], { ...options, env });
}

/** Sets the repository's own filters back to what the operator's configuration says of them, if anything. */
async function withoutOwnFilters(cwd: string): Promise<Record<string, string>> {
  const { text, totalBytes } = await run(cwd, ["config", "--list", "--null", "--show-scope"]);
  const operators = new Map<string, string>();
  const own = new Set<string>();
  const parts = text.split("\0");
  for (let index = 0; index + 1 < parts.length; index += 2) {
    const [scope, setting = ""] = parts.slice(index, index + 2);
    const [name = "", ...value] = setting.split("\n");
    if (!name.startsWith("filter.")) continue;
    if (scope === "local" || scope === "worktree") own.add(name);
    else operators.set(name, value.join("\n"));
  }
  // What can't be read whole can't be named either.
  if (Buffer.byteLength(text) < totalBytes || [...own].some((name) => name.includes("\ufffd"))) {
    throw new Error("This repository's git configuration has filters that ZOVA can't turn off.");
  }
  const settings = [...own].flatMap((name, index) => [
    [`GIT_CONFIG_KEY_${index}`, name],
    [`GIT_CONFIG_VALUE_${index}`, operators.get(name) ?? ""],
  ]);
  return { GIT_CONFIG_COUNT: String(own.size), ...Object.fromEntries(settings) };
}

function run(
  cwd: string,
  args: readonly string[],
  { timeoutMs = 60_000, maxBytes = 64 * 1024 * 1024, env = {} }: GitOptions = {},
): Promise<GitOutput> {
  const child = spawn("git", ["-c", "core.quotePath=false", ...NO_PROGRAMS, ...args], {
    cwd,
    env: { ...outsideEnvironment(), ...NO_FETCH, GIT_TERMINAL_PROMPT: "0", LC_ALL: "C", ...env },
    stdio: ["ignore", "pipe", "pipe"],
    timeout: timeoutMs,
    killSignal: "SIGKILL",
  });
  const kept: Buffer[] = [];
  let totalBytes = 0;
  let complaint = "";
  child.stdout.on("data", (part: Buffer) => {
    const room = Math.max(0, maxBytes - totalBytes);
    if (room > 0) kept.push(part.subarray(0, room));
    totalBytes += part.length;
  });
  child.stderr.on("data", (part: Buffer) => {
    complaint = (complaint + part).slice(-4096);
  });
  return new Promise((resolve, reject) => {
    child.once("error", reject);
    child.once("close", (code, signal) => {
      // A cut in the middle of a character leaves that character out.
      if (code === 0) return resolve({ text: new StringDecoder("utf8").write(Buffer.concat(kept)), totalBytes });
      const reason = complaint.trim() || (signal ? `it took longer than ${timeoutMs / 1000} s` : `exit code ${code}`);
      reject(new Error(`git ${args[0]} failed: ${reason}`));
    });
  });
}

/** Started from a hook or an agent, this process may be bound to another repository. */
function outsideEnvironment(): NodeJS.ProcessEnv {
  return Object.fromEntries(Object.entries(process.env).filter(([name]) => !name.startsWith("GIT_")));
}
