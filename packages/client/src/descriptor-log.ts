import { fstatSync, ftruncateSync, readSync, writeSync } from "node:fs";

const DEFAULT_MAX_BYTES = 16 * 1024 * 1024;

interface DescriptorLog {
  /** False once the file could not be written: then nobody would see what the process says. */
  healthy: () => boolean;
}

/**
 * Sends all that this process prints to an inherited file descriptor.
 * The file came with an offset of 0 and without append mode, so every write names the file's end itself.
 */
export function installDescriptorLog(fd: number, maxBytes = maxLogBytes(process.env)): DescriptorLog {
  let healthy = true;
  const append = (bytes: Uint8Array) => {
    try {
      const size = fstatSync(fd).size;
      const start = maxBytes > 0 && size + bytes.length > maxBytes ? keepNewerHalf(fd, size, maxBytes) : size;
      writeAll(fd, bytes, start);
      healthy = true;
    } catch {
      healthy = false;
    }
  };
  append(new Uint8Array());
  for (const stream of [process.stdout, process.stderr]) {
    stream.write = ((chunk: string | Uint8Array, encoding?: unknown, done?: unknown) => {
      append(typeof chunk === "string" ? Buffer.from(chunk, encodingOf(encoding)) : chunk);
      const callback = typeof encoding === "function" ? encoding : done;
      if (typeof callback === "function") process.nextTick(callback as () => void);
      return true;
    }) as typeof stream.write;
  }
  return { healthy: () => healthy };
}

/** 0 means without a limit. */
function maxLogBytes(env: NodeJS.ProcessEnv): number {
  const text = env.ZOVA_LOG_MAX_BYTES?.trim() ?? "";
  return /^\d+$/.test(text) ? Number(text) : DEFAULT_MAX_BYTES;
}

function encodingOf(value: unknown): BufferEncoding {
  return typeof value === "string" && Buffer.isEncoding(value) ? value : "utf8";
}

/** Moves the newest lines to the front and answers where the next one goes. */
function keepNewerHalf(fd: number, size: number, maxBytes: number): number {
  const kept = Buffer.alloc(Math.min(size, Math.floor(maxBytes / 2)));
  const length = readSync(fd, kept, 0, kept.length, size - kept.length);
  const lines = kept.subarray(kept.indexOf("\n") + 1, length);
  ftruncateSync(fd, 0);
  writeAll(fd, lines, 0);
  return lines.length;
}

function writeAll(fd: number, bytes: Uint8Array, position: number): void {
  let written = 0;
  while (written < bytes.length) written += writeSync(fd, bytes, written, bytes.length - written, position + written);
}
