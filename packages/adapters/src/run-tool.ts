import { execFile } from "node:child_process";
import { killFamily } from "@zova/core/process-family";

const PATIENCE_MS = 8000;

export interface ToolOutput {
  /** Null when the time ran out. */
  exitCode: number | null;
  text: string;
}

/** Runs a vendor's tool with a question about itself. Answers nothing when there is no such program. */
export function runTool(
  file: string,
  args: readonly string[],
  env: NodeJS.ProcessEnv,
): Promise<ToolOutput | undefined> {
  return new Promise((resolve) => {
    const child = execFile(file, args, { env, maxBuffer: 64 * 1024 }, (error, stdout, stderr) => {
      clearTimeout(patience);
      if (error?.code === "ENOENT" || error?.code === "EACCES") return resolve(undefined);
      const exitCode = error ? (typeof error.code === "number" ? error.code : null) : 0;
      resolve({ exitCode, text: `${stdout}\n${stderr}`.trim() });
    });
    const patience = setTimeout(() => killFamily(child.pid), PATIENCE_MS);
    child.stdin?.end();
  });
}
