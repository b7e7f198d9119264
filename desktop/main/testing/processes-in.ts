import { readdirSync, readFileSync } from "node:fs";

/** The programs whose command line or environment names the directory. A handed-over runtime is found in no other way. */
export function processesIn(directory: string): number[] {
  return readdirSync("/proc")
    .map(Number)
    .filter((pid) => pid > 0 && pid !== process.pid && worksIn(pid, directory));
}

/** Some end by themselves meanwhile. */
export function killProcessesIn(directory: string): void {
  for (const pid of processesIn(directory)) {
    try {
      process.kill(pid, "SIGKILL");
    } catch {}
  }
}

function worksIn(pid: number, directory: string): boolean {
  try {
    return [`/proc/${pid}/cmdline`, `/proc/${pid}/environ`].some((file) =>
      readFileSync(file, "utf8").includes(directory),
    );
  } catch {
    return false;
  }
}
