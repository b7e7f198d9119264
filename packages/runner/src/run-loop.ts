/*
 * Alternates between an agent's work and the checks of it. Each round's results go to the
 * recorder, whose answer alone decides whether there is another round, and what failed becomes the
 * message for the next one. An agent that doesn't finish its work, or a stop during a check, ends
 * the loop without a record of that round.
 */
import type { AgentOutcome, AgentRecord } from "@zova/adapters/agent-session";
import { resultDetail, toolLine } from "@zova/adapters/tool-call";
import type { HarnessCheck } from "@zova/contracts/workflow/check";
import type { LoopIteration } from "@zova/contracts/workflow/loop";
import type { LoopRun } from "@zova/contracts/workflow/loop-run";
import { redactedTail } from "@zova/core/redact";
import { type CheckOptions, type CheckResult, runCheck } from "./run-check.ts";
import type { FollowUp } from "./steering.ts";

const SEED_MAX = 4000;

interface LoopOptions extends CheckOptions {
  checks: readonly HarnessCheck[];
  work(followUp?: FollowUp): Promise<AgentOutcome>;
  /** Keeps how a try went, and answers whether there is another one. */
  record(iteration: LoopIteration): Promise<{ next: "continue" | "stop"; run: LoopRun }>;
  onRecord(record: AgentRecord): void;
}

/** Lets an agent mend its work until all checks pass, or until it was tried often enough. */
export async function runLoop({ checks, work, record, onRecord, ...options }: LoopOptions): Promise<AgentOutcome> {
  let followUp: FollowUp | undefined;
  for (let iteration = 1; ; iteration += 1) {
    const outcome = await work(followUp);
    if (outcome.status !== "done") return outcome;
    const results: CheckResult[] = [];
    for (const check of checks) {
      onRecord(toolLine(check.name, "started"));
      const result = await runCheck(check, options);
      // A stopped check ends like a failed one, so this comes before its result is noted or
      // counted.
      if (options.stopped.aborted) return { ...outcome, status: "interrupted" };
      onRecord(toolLine(check.name, result.ok ? "completed" : "failed", resultDetail(result.tail)));
      results.push(result);
    }

    const repairSeed = seedOf(results.filter(({ ok }) => !ok));
    // The record keeps name and exit code of each check. The output goes along only in the repair
    // seed, shortened and redacted.
    const shell = results.map(({ tail, ...result }) => result);
    const updatedAt = new Date().toISOString();
    const { next, run } = await record({ iteration, shell, evaluator: null, repairSeed, updatedAt });
    if (next === "stop") {
      if (run.status === "passed") return outcome;
      return { status: "failed", exitCode: 1, text: `${run.stopReason}\n${outcome.text}` };
    }
    followUp = { before: outcome, message: `These checks don't pass yet. Mend what they show.\n\n${repairSeed}` };
  }
}

/** Each failed check gets its share, so that a talkative one doesn't hide the others. */
function seedOf(failed: readonly CheckResult[]): string {
  // Two failed checks get 4000 / 2 - 2 = 1998 characters each, the 2 being for the blank line
  // between them. The 1 guards against a division by zero when none failed.
  const share = Math.floor(SEED_MAX / Math.max(1, failed.length)) - 2;
  return failed
    .map(({ name, exitCode, tail }) => {
      // The name is cut as well, so that the heading leaves room for the output in the share.
      const head = `${name.slice(0, 100)} (exit code ${exitCode}):\n`;
      return head + redactedTail(tail, share - head.length);
    })
    .join("\n\n");
}
