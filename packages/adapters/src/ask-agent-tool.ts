import { spawn } from "node:child_process";
import { killFamily } from "@zova/core/process-family";
import { readLines } from "./read-lines.ts";

/** Less than whoever asks the brain waits. */
const PATIENCE_MS = 15_000;

export interface ToolQuestion {
  file: string;
  args: readonly string[];
  env: Record<string, string>;
  /** Records that are sent to a tool that is talked to. */
  records?: readonly object[];
}

/** Reads a tool's lines until `answerIn` finds what was asked for, and then ends it. Undefined when nothing was found. */
export async function askAgentTool<Answer>(
  { file, args, env, records }: ToolQuestion,
  answerIn: (line: string) => Answer | undefined,
): Promise<Answer | undefined> {
  const child = spawn(file, args, { env, stdio: ["pipe", "pipe", "ignore"] });
  const patience = setTimeout(() => killFamily(child.pid), PATIENCE_MS);
  child.on("error", () => {});
  child.stdin.on("error", () => {});
  if (records) child.stdin.write(records.map((record) => `${JSON.stringify(record)}\n`).join(""));
  else child.stdin.end();
  try {
    for await (const line of readLines(child.stdout)) {
      const answer = answerIn(line);
      if (answer !== undefined) return answer;
    }
    return undefined;
  } finally {
    clearTimeout(patience);
    killFamily(child.pid);
  }
}
