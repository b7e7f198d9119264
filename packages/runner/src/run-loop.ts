import { spawn } from "node:child_process";
import type { AgentOutcome } from "@zova/adapters/agent-session";
import type { HarnessCheck } from "@zova/contracts/workflow/harness";
import type { LoopIteration } from "@zova/contracts/workflow/loop";
import type { LoopRun } from "@zova/contracts/workflow/loop-run";
import { redactedTail } from "@zova/core/redact";
import type { FollowUp } from "./steering.ts";

const CHECK_TIMEOUT_MS = 10 * 60_000;
const SEED_MAX = 4000;

interface LoopOptions {
  checks: readonly HarnessCheck[];
  cwd: string;
  env: Record<string, string>;
  work(followUp?: FollowUp): Promise<AgentOutcome>;
  record(iteration: LoopIteration): Promise<{ next: "continue" | "stop"; run: LoopRun }>;
  stopped: AbortSignal;
}

/** Lets an agent mend its work until all checks pass, or the brain says that it was tried often enough. */
export async function runLoop({ checks, cwd, env, work, record, stopped }: LoopOptions): Promise<AgentOutcome> {
  let followUp: FollowUp | undefined;
  for (let iteration = 1; ; iteration += 1) {
    const outcome = await work(followUp);
    if (outcome.status !== "done") return outcome;
    const results: CheckResult[] = [];
    for (const check of checks) results.push(await runCheck(check, { cwd, env, signal: stopped }));
    if (stopped.aborted) return { ...outcome, status: "interrupted" };

    const repairSeed = seedOf(results.filter(({ exitCode }) => exitCode !== 0));
    const shell = results.map(({ name, exitCode }) => ({ name, exitCode, ok: exitCode === 0 }));
    const updatedAt = new Date().toISOString();
    const { next, run } = await record({ iteration, shell, evaluator: null, repairSeed, updatedAt });
    if (next === "stop") {
      if (run.status === "passed") return outcome;
      return { status: "failed", exitCode: 1, text: `${run.stopReason}\n${outcome.text}` };
    }
    followUp = { before: outcome, message: `These checks fail. Mend what they show.\n\n${repairSeed}` };
  }
}

interface CheckResult {
  name: string;
  exitCode: number;
  tail: string;
}

function runCheck(
  { name, command, args = [] }: HarnessCheck,
  options: Pick<LoopOptions, "cwd" | "env"> & { signal: AbortSignal },
): Promise<CheckResult> {
  const child = spawn(command, args, { ...options, stdio: ["ignore", "pipe", "pipe"], timeout: CHECK_TIMEOUT_MS });
  let tail = "";
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding("utf8").on("data", (text: string) => {
      tail = (tail + text).slice(-SEED_MAX);
    });
  }
  return new Promise((resolve) => {
    child.once("error", (error) => resolve({ name, exitCode: 127, tail: error.message }));
    child.once("close", (code) => resolve({ name, exitCode: code ?? 1, tail }));
  });
}

/** Each failed check gets its share, so that a talkative one doesn't hide the others. */
function seedOf(failed: readonly CheckResult[]): string {
  const share = Math.floor(SEED_MAX / Math.max(1, failed.length));
  return failed
    .map(({ name, exitCode, tail }) => {
      const head = `${name.slice(0, 100)} (exit code ${exitCode}):\n`;
      return head + redactedTail(tail, share - head.length - 2);
    })
    .join("\n\n");
}
