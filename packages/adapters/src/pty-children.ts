import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import {
  type FamilyMember,
  familyOf,
  isRunning,
  killFamily,
  signalFamily,
  startTimeOf,
} from "@zova/core/process-family";
import { z } from "zod";

const PtyChild = z.object({
  started: z.string(),
  /** The family mark in its environment. */
  mark: z.string().optional(),
});
type PtyChild = z.infer<typeof PtyChild>;
const PtyChildren = z.record(z.string(), PtyChild);

const NOBODY = -1;

/** Agents run in sessions of their own: no signal to the runner's group reaches them. By pid. */
const children = new Map<number, PtyChild>();

/** Remembers an agent's process until the answered function is called, also beyond a crash of this one. */
export function trackLanePtyChild(pid: number, mark?: string): () => void {
  children.set(pid, { started: startTimeOf(pid) ?? "", mark });
  save();
  return () => {
    children.delete(pid);
    save();
  };
}

/** At once, for the last moment of this process. */
export function terminateLanePtyChildren(): void {
  for (const [pid, { mark }] of children) killFamily(pid, mark);
}

/** Ends the agents that a runner left behind when it was killed. */
export function endLeftoverPtyChildren(): void {
  for (const [number, { started, mark }] of Object.entries(readSaved())) {
    const pid = Number(number);
    const now = startTimeOf(pid);
    // The number may belong to another process by now; the mark still finds what the agent started.
    killFamily(now === undefined || now === started ? pid : NOBODY, mark);
  }
  save();
}

/** Asks an agent and all that it started to end, and makes them after a while. Answers when none is left. */
export async function endPtyChild(pid: number, mark: string, patienceMs: number): Promise<void> {
  // Taken first: with its parent gone, a process can't always be found.
  const family = familyOf(pid, mark);
  signalFamily(family, "SIGTERM");
  await allGone(family, patienceMs);
  const rest = merge(family.filter(isRunning), familyOf(pid, mark));
  signalFamily(rest, "SIGKILL");
  await allGone(rest, 5000);
}

async function allGone(family: readonly FamilyMember[], patienceMs: number): Promise<void> {
  for (let waited = 0; waited < patienceMs && family.some(isRunning); waited += 50) await sleep(50);
}

function merge(some: readonly FamilyMember[], more: readonly FamilyMember[]): FamilyMember[] {
  return [...new Map([...some, ...more].map((member) => [member.pid, member])).values()];
}

function registryPath(): string | undefined {
  return process.env.ZOVA_DATA_DIR && join(process.env.ZOVA_DATA_DIR, "runner-children.json");
}

function readSaved(): z.infer<typeof PtyChildren> {
  const path = registryPath();
  try {
    return path ? PtyChildren.parse(JSON.parse(readFileSync(path, "utf8"))) : {};
  } catch {
    return {};
  }
}

function save(): void {
  const path = registryPath();
  if (!path) return;
  if (children.size === 0) rmSync(path, { force: true });
  else writeFileSync(path, JSON.stringify(Object.fromEntries(children)), { mode: 0o600 });
}
