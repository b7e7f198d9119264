import { execFile } from "node:child_process";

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
    const options = { env, timeout: 8000, killSignal: "SIGKILL", maxBuffer: 64 * 1024 } as const;
    const child = execFile(file, args, options, (error, stdout, stderr) => {
      if (error?.code === "ENOENT" || error?.code === "EACCES") return resolve(undefined);
      const exitCode = error ? (typeof error.code === "number" ? error.code : null) : 0;
      resolve({ exitCode, text: `${stdout}\n${stderr}`.trim() });
    });
    child.stdin?.end();
  });
}
