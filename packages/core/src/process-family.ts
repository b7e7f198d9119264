import { execFileSync } from "node:child_process";
import { readdirSync, readFileSync } from "node:fs";

/** Stands in the environment of an agent's processes, and so finds those that left its tree. */
export const FAMILY_MARK = "ZOVA_AGENT_RUN";

export interface FamilyMember {
  pid: number;
  /** A number is given out again; with its start time it is one process for good. */
  started: string;
}

interface Listed extends FamilyMember {
  parent: number;
  group: number;
}

/** A process with all that it started, also in sessions of their own. It may be gone itself. */
export function familyOf(pid: number, mark?: string): FamilyMember[] {
  const all = listProcesses();
  const marked = all.filter((one) => one.group === pid || carriesMark(one.pid, mark));
  const family = new Set([pid, ...marked.map((one) => one.pid)]);
  // A parent may stand behind its child in the list.
  for (let size = 0; size !== family.size; ) {
    size = family.size;
    for (const one of all) if (family.has(one.parent)) family.add(one.pid);
  }
  return all.filter((one) => family.has(one.pid)).map(({ pid, started }) => ({ pid, started }));
}

export function isRunning({ pid, started }: FamilyMember): boolean {
  return startTimeOf(pid) === started;
}

export function signalFamily(members: readonly FamilyMember[], signal: NodeJS.Signals): void {
  for (const member of members) {
    if (!isRunning(member)) continue;
    try {
      process.kill(member.pid, signal);
    } catch {
      // It ended just now.
    }
  }
}

/** At once. Taken by the process that began it: some tools are a small program that starts the real one. */
export function killFamily(pid: number | undefined, mark?: string): void {
  if (pid !== undefined) signalFamily(familyOf(pid, mark), "SIGKILL");
}

export function startTimeOf(pid: number): string | undefined {
  try {
    if (process.platform === "linux") return readStat(pid)?.started;
    return execFileSync("ps", ["-o", "lstart=", "-p", String(pid)], { encoding: "utf8" }).trim() || undefined;
  } catch {
    return undefined;
  }
}

function listProcesses(): Listed[] {
  if (process.platform !== "linux") return listWithPs();
  const pids = readdirSync("/proc").filter((name) => /^\d+$/.test(name));
  return pids.flatMap((pid) => readStat(Number(pid)) ?? []);
}

function listWithPs(): Listed[] {
  const lines = execFileSync("ps", ["-Ao", "pid=,ppid=,pgid=,lstart="], { encoding: "utf8" }).split("\n");
  return lines.flatMap((line) => {
    const [, pid, parent, group, started] = /^\s*(\d+)\s+(\d+)\s+(\d+)\s+(.+?)\s*$/.exec(line) ?? [];
    return started ? [{ pid: Number(pid), parent: Number(parent), group: Number(group), started }] : [];
  });
}

/** Undefined for a process that is gone, or ended and only waits to be noticed. */
function readStat(pid: number): Listed | undefined {
  try {
    const stat = readFileSync(`/proc/${pid}/stat`, "utf8");
    // The program's name is in brackets and may hold anything.
    const members = stat.slice(stat.lastIndexOf(")") + 2).split(" ");
    if (members[0] === "Z") return undefined;
    return { pid, parent: Number(members[1]), group: Number(members[2]), started: members[19]! };
  } catch {
    return undefined;
  }
}

function carriesMark(pid: number, mark: string | undefined): boolean {
  if (!mark || process.platform !== "linux") return false;
  try {
    return readFileSync(`/proc/${pid}/environ`, "utf8").split("\0").includes(`${FAMILY_MARK}=${mark}`);
  } catch {
    return false;
  }
}
