import { execFileSync } from "node:child_process";
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { z } from "zod";

const PtyChildren = z.record(z.string(), z.string());

/** Agents run in sessions of their own: no signal to the runner's group reaches them. By pid, with their start times. */
const children = new Map<number, string>();

/** Remembers an agent's process until the answered function is called, also beyond a crash of this one. */
export function trackLanePtyChild(pid: number): () => void {
  children.set(pid, startTimeOf(pid) ?? "");
  save();
  return () => {
    children.delete(pid);
    save();
  };
}

export function terminateLanePtyChildren(): void {
  for (const pid of children.keys()) killGroup(pid);
}

/** Ends the agents that a runner left behind when it was killed. */
export function endLeftoverPtyChildren(): void {
  for (const [pid, startTime] of Object.entries(readSaved())) {
    // The number may belong to another process by now.
    if (startTime && startTimeOf(Number(pid)) === startTime) killGroup(Number(pid));
  }
  save();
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

function startTimeOf(pid: number): string | undefined {
  try {
    if (process.platform !== "linux")
      return execFileSync("ps", ["-o", "lstart=", "-p", String(pid)], { encoding: "utf8" }).trim();
    const stat = readFileSync(`/proc/${pid}/stat`, "utf8");
    // The program's name is in brackets and may hold anything; the time is the 20th member behind it.
    return stat.slice(stat.lastIndexOf(")") + 2).split(" ")[19];
  } catch {
    return undefined;
  }
}

function killGroup(pid: number): void {
  try {
    process.kill(-pid, "SIGKILL");
  } catch {
    // It ended by itself.
  }
}
