/*
 * Turns the outcome of the first start into one report, ready or failed. The order is begin, then
 * ready or failed: an outcome before begin is dropped, and so is every one after the first.
 */
import { durationBucket } from "@zova/client/duration-bucket";

export type BrainStartFailure = "fs_error" | "health_timeout" | "bundle_missing" | "exit_nonzero" | "unknown";

export type FirstStartReport =
  { name: "brain.ready"; durationBucket: string } | { name: "brain.failed"; class: BrainStartFailure };

const FILE_SYSTEM_ERRORS = ["EACCES", "EPERM", "ENOENT", "ENOSPC", "EROFS", "EIO"];

/** Tells once how the first start of a run ended. */
export function createFirstStartReport(tell: ((report: FirstStartReport) => void) | undefined) {
  let startedAt: number | undefined;
  let told = false;
  const report = (record: FirstStartReport) => {
    if (startedAt === undefined || told) return;
    // Set before the call, so that a tell that throws isn't tried again.
    told = true;
    try {
      tell?.(record);
    } catch {
      // Telemetry never stands in the way of the brain.
    }
  };
  return {
    begin() {
      // A repeated begin keeps the first time, so the duration covers all attempts up to ready.
      startedAt ??= performance.now();
    },
    ready() {
      report({ name: "brain.ready", durationBucket: durationBucket(performance.now() - (startedAt ?? 0)) });
    },
    failed(failure: BrainStartFailure) {
      report({ name: "brain.failed", class: failure });
    },
  };
}

export function startFailureOf(error: unknown): BrainStartFailure {
  const code = (error as NodeJS.ErrnoException | undefined)?.code;
  // ENOSPC gives "fs_error"; another code, or an error without one, gives "unknown".
  return code && FILE_SYSTEM_ERRORS.includes(code) ? "fs_error" : "unknown";
}
