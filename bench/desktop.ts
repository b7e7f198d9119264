/*
 * Measures how fast the desktop program paints its first window and what it costs when idle, both
 * beside a bare Chromium. A temporary home directory holds its data and also marks its processes:
 * they are found in /proc by that path, to add up their processor time and to end the leftovers.
 * The start is measured first, and the idle run then uses the same home.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { readdirSync, readFileSync } from "node:fs";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { programs } from "@zova/client/testing/programs";
import { tapChromium } from "@zova/shell/testing";
import { type Measure, median } from "./measure.ts";
import { FIRST_PAINT, startBareChromium } from "./start/bare-chromium.ts";

const ROUNDS = 5;
/** Both tidy up for a while after their start. */
const SETTLE_MS = 25_000;
const WATCH_MS = 20_000;
const TICKS_A_SECOND = 100;

export async function measure(): Promise<Measure[]> {
  const home = await mkdtemp(join(tmpdir(), "zova-bench-desktop-"));
  // The display variables are left out, so the desktop and its children do not inherit a display
  // server.
  const { DISPLAY: _display, WAYLAND_DISPLAY: _wayland, ...rest } = process.env;
  const env = { ...rest, HOME: home, ZOVA_DATA_DIR: join(home, "data") };
  try {
    return [await startToPaint(env), ...(await idle(env, home))];
  } finally {
    // Runs after a failure too. Leftover programs go first, as they could still write into the
    // directory while it is being removed.
    for (const pid of programsIn(home)) process.kill(pid, "SIGKILL");
    await rm(home, { recursive: true, force: true, maxRetries: 5 });
  }
}

async function startToPaint(env: NodeJS.ProcessEnv): Promise<Measure> {
  const ours: number[] = [];
  const bare: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Both through the same tap, which takes its own time.
    const tap = await tapChromium(env);
    const chromium = await startBareChromium(join(tap.env.PATH!.split(":")[0]!, "chromium"));
    bare.push(chromium.millisecondsToPaint);
    await chromium.close();

    // Wall-clock time, because FIRST_PAINT answers in epoch milliseconds too. A performance.now()
    // of this process would have another origin.
    const startedAt = Date.now();
    const desktop = startDesktop(tap.env);
    const page = await tap.window();
    await page.waitFor(FIRST_PAINT);
    ours.push((await page.evaluate<number>(FIRST_PAINT)) - startedAt);
    await quit(desktop);
    await tap.close();
  }
  return {
    name: "from the start to the first painted window",
    value: median(ours),
    unit: "ms",
    baseline: { name: "a bare Chromium window", value: median(bare) },
    most: 1.5,
  };
}

/** Both at the same time, so that whatever else the machine does weighs on both. */
async function idle(env: NodeJS.ProcessEnv, home: string): Promise<Measure[]> {
  const chromium = await startBareChromium();
  const desktop = startDesktop(env);
  await sleep(SETTLE_MS);
  // Ticks count from a process's start, so the difference of two readings is what was used during
  // the watch.
  const before = [ticksOf(home), ticksOf(chromium.profile)] as const;
  await sleep(WATCH_MS);
  const ours = ticksOf(home) - before[0];
  const bare = ticksOf(chromium.profile) - before[1];
  const status = readFileSync(`/proc/${desktop.pid}/status`, "utf8");
  const kilobytes = Number(/VmRSS:\s*(\d+)/.exec(status)?.[1]);
  await chromium.close();
  await quit(desktop);
  // Ticks become seconds, then a share of the watched time: 30 ticks above Chromium are 0.3 s,
  // which is 1.5 % of a core over 20 s.
  const coreShare = ((ours - bare) / TICKS_A_SECOND / (WATCH_MS / 1000)) * 100;
  return [
    { name: "idle, above a bare Chromium window", value: coreShare, unit: "% of a core", most: 1 },
    { name: "the main process's memory", value: kilobytes / 1024, unit: "MB", most: 120 },
  ];
}

function startDesktop(env: NodeJS.ProcessEnv): ChildProcess {
  return spawn(process.execPath, [programs.desktop], { env, stdio: "ignore" });
}

async function quit(desktop: ChildProcess): Promise<void> {
  desktop.kill("SIGTERM");
  await once(desktop, "exit");
}

function ticksOf(directory: string): number {
  return programsIn(directory)
    .map((pid) => {
      // The program's name stands in parentheses and may contain spaces, so the split begins
      // behind it. Counted from there, 11 and 12 are the user and system time.
      const fields = readFileSync(`/proc/${pid}/stat`, "utf8").split(") ")[1]!.split(" ");
      return Number(fields[11]) + Number(fields[12]);
    })
    .reduce((sum, ticks) => sum + ticks, 0);
}

/**
 * Looks in the environment as well, since children inherit HOME even when their command line does
 * not name it. Entries of /proc that are not numbers become NaN and fail the comparison with 0.
 */
function programsIn(directory: string): number[] {
  const names = (pid: number, file: string) => readFileSync(`/proc/${pid}/${file}`, "utf8").includes(directory);
  return readdirSync("/proc")
    .map(Number)
    .filter((pid) => {
      try {
        return pid > 0 && pid !== process.pid && (names(pid, "cmdline") || names(pid, "environ"));
      } catch {
        // A process may end between the listing and the read, or belong to another user; it then
        // counts as no match.
        return false;
      }
    });
}
