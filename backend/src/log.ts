import { hostname } from "node:os";
import { redact } from "@zova/core/redact";

const levels = { debug: 20, info: 30, warn: 40, error: 50, fatal: 60 } as const;
const secrets = new Set<string>();
const host = hostname();
let print = (line: string): void => void process.stdout.write(line);

/** One JSON object a line on the standard output. */
export function log(level: keyof typeof levels, message: string): void {
  const msg = redact(message, secrets);
  print(`${JSON.stringify({ level: levels[level], time: Date.now(), pid: process.pid, hostname: host, msg, v: 1 })}\n`);
}

/** Keeps a value out of every later line that nobody could recognise as a secret by its form. */
export function hideFromLog(secret: string): void {
  secrets.add(secret);
}

export function printLogTo(printer: (line: string) => void): void {
  print = printer;
}

export function describeError(error: unknown): string {
  return error instanceof Error ? (error.stack ?? error.message) : String(error);
}
