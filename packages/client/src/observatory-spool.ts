import { appendFileSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync, statSync } from "node:fs";
import { dirname, join } from "node:path";

const SPOOL_MAX_BYTES = 1024 * 1024;

/** A thing that happened, by name, with a few coarse fields: never a text that a person or an agent wrote. */
export interface ObservatoryEvent {
  name: string;
  [field: string]: string | number | boolean;
}

type SpooledEvent = ObservatoryEvent & { at: string };

const spoolPath = (dataDir: string) => join(dataDir, "observatory", "events.jsonl");
/** Oldest first. */
const spoolFiles = (dataDir: string) => [`${spoolPath(dataDir)}.1`, spoolPath(dataDir)];

/** Events stay on this machine, at most some thousands of them. */
export function spoolObservatoryEvent(dataDir: string, event: ObservatoryEvent): void {
  const path = spoolPath(dataDir);
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  appendFileSync(path, `${JSON.stringify({ at: new Date().toISOString(), ...event })}\n`, { mode: 0o600 });
  if (statSync(path).size > SPOOL_MAX_BYTES) renameSync(path, `${path}.1`);
}

export function readObservatoryEvents(dataDir: string): SpooledEvent[] {
  const text = spoolFiles(dataDir).map((path) => (existsSync(path) ? readFileSync(path, "utf8") : ""));
  return text.join("").split("\n").flatMap(parsedEvent);
}

export function observatorySpoolBytes(dataDir: string): number {
  return spoolFiles(dataDir).reduce((bytes, path) => bytes + (existsSync(path) ? statSync(path).size : 0), 0);
}

export function discardObservatoryEvents(dataDir: string): void {
  for (const path of spoolFiles(dataDir)) rmSync(path, { force: true });
}

/** A process that was killed may have left half a line. */
function parsedEvent(line: string): SpooledEvent[] {
  try {
    return [JSON.parse(line)];
  } catch {
    return [];
  }
}
