import type { ChildProcess } from "node:child_process";
import { closeSync, fchmodSync, fstatSync, mkdirSync, openSync, renameSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { Writable } from "node:stream";
import { StringDecoder } from "node:string_decoder";

export const DEFAULT_LOG_MAX_BYTES = 16 * 1024 * 1024;
const MIN_LOG_MAX_BYTES = 64 * 1024;

export interface LogSinkOptions {
  file: string;
  maxBytes?: number;
  mode?: number;
  /** Gets every text, whether it could be written or not. */
  tee?(text: string): void;
}

/**
 * Appends to a log that only this user can read. The chunk that fills it ends it: it becomes the one older
 * generation, `<file>.1`. A log never disturbs its writer: what can't be written is dropped.
 */
export function createLogSink({ file, maxBytes = DEFAULT_LOG_MAX_BYTES, mode = 0o600, tee }: LogSinkOptions): Writable {
  const limit = Math.max(MIN_LOG_MAX_BYTES, maxBytes);
  const decoder = new StringDecoder("utf8");
  let log: { descriptor: number; size: number } | undefined;

  function append(chunk: Buffer): void {
    log ??= openLog(file, mode);
    writeFileSync(log.descriptor, chunk);
    log.size += chunk.length;
    if (log.size < limit) return;
    close();
    renameSync(file, rotatedPath(file));
  }

  function close(): void {
    if (log) closeSync(log.descriptor);
    log = undefined;
  }

  const sink = new Writable({
    write(chunk: Buffer, _encoding, done) {
      quietly(() => tee?.(decoder.write(chunk)));
      quietly(() => append(chunk));
      done();
    },
    final(done) {
      quietly(close);
      done();
    },
  });
  // A child's last words may come after the end.
  return sink.on("error", () => {});
}

/** Keeps what a child says through its pipes. One that writes a log of its own has none. */
export function logChildOutput(child: ChildProcess, { file, tee }: Pick<LogSinkOptions, "file" | "tee">): void {
  if (!child.stdout || !child.stderr) return;
  const sink = createLogSink({ file, maxBytes: logMaxBytesFromEnv(process.env), tee });
  for (const output of [child.stdout, child.stderr]) output.pipe(sink, { end: false });
  child.once("close", () => sink.end());
}

export function rotatedPath(file: string): string {
  return `${file}.1`;
}

/** `ZOVA_LOG_MAX_BYTES`; 0 means no limit. */
export function logMaxBytesFromEnv(env: NodeJS.ProcessEnv): number {
  const bytes = Number.parseInt(env.ZOVA_LOG_MAX_BYTES ?? "", 10);
  if (!(bytes >= 0)) return DEFAULT_LOG_MAX_BYTES;
  return bytes === 0 ? Number.MAX_SAFE_INTEGER : bytes;
}

function openLog(file: string, mode: number) {
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  const descriptor = openSync(file, "a", mode);
  // A log of an earlier version may be open to others.
  fchmodSync(descriptor, mode);
  return { descriptor, size: fstatSync(descriptor).size };
}

function quietly(action: () => void): void {
  try {
    action();
  } catch {
    // The log is a witness, never a cause.
  }
}
