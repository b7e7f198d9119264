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

/** What the repository's own configuration could start: its hooks, and a program that watches its files. */
const NO_PROGRAMS = ["-c", "core.hooksPath=/dev/null", "-c", "core.fsmonitor=false"];

/** Runs git in a folder. Rejects with git's own words. */
export function git(
  cwd: string,
  args: readonly string[],
  { timeoutMs = 60_000, maxBytes = 64 * 1024 * 1024, env = {} }: GitOptions = {},
): Promise<GitOutput> {
  const child = spawn("git", ["-c", "core.quotePath=false", ...NO_PROGRAMS, ...args], {
    cwd,
    env: { ...outsideEnvironment(), GIT_TERMINAL_PROMPT: "0", LC_ALL: "C", ...env },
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
