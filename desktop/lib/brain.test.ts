/*
 * Runs the supervisor against real child processes: a small script takes the place of the brain,
 * writes a lockfile, answers health requests and obeys the detach messages. Each test gets its own
 * data directory with a list of behaviours, one for each start, so a failure followed by a
 * recovery can be played through in order. The supervisors made in a test write to shared lists of
 * log lines, statuses, coordinates and first-start reports, which are then compared with the
 * processes that really ran. Most tests run concurrently, so they share the program directory and
 * the stubbed environment but no data directory.
 */
import { existsSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { isProcessAlive, readLockfile } from "@zova/client";
import { afterAll, beforeAll, expect, type TestContext, test, vi } from "vitest";
import { type BrainStatus, BrainSupervisor } from "./brain.ts";
import type { FirstStartReport } from "./brain-first-start.ts";
import type { BrainCoords } from "./settings.ts";

/**
 * A brain as the supervisor sees one. "behaviour.json" in the data directory lists what each start does in turn,
 * the last entry for all later ones; "starts.jsonl" keeps what each was started with.
 */
const STAND_IN = `
const { appendFileSync, existsSync, readFileSync, rmSync, writeFileSync } = require("node:fs");
const starts = existsSync("starts.jsonl") ? readFileSync("starts.jsonl", "utf8").trim().split("\\n").length : 0;
appendFileSync("starts.jsonl", JSON.stringify({ pid: process.pid, recover: process.env.ZOVA_GRAPH_FORCE_RECOVER, database: process.env.DATABASE_URL }) + "\\n");
const behaviours = JSON.parse(readFileSync("behaviour.json", "utf8"));
const { exit, readyAfterMs = 0, runtime = { version: "1.0.0" } } = behaviours[Math.min(starts, behaviours.length - 1)];
if (exit !== undefined) process.exit(exit);
const readyAt = Date.now() + readyAfterMs;
const server = require("node:http").createServer((request, response) => {
  response.statusCode = Date.now() >= readyAt ? 200 : 503;
  response.end(JSON.stringify({ status: "ok", runtime }));
});
server.listen(0, "127.0.0.1", () => {
  const lock = { pid: process.pid, port: server.address().port, token: "operator-" + process.pid, agentToken: "agent" };
  writeFileSync("brain.lock.json", JSON.stringify(lock));
});
process.on("SIGTERM", () => {
  rmSync("brain.lock.json", { force: true });
  process.exit(0);
});
process.on("message", ({ type, incarnation }) => {
  if (type === "zova.detach.request") process.send({ type: "zova.detach.ready", incarnation: "this-run" });
  if (type === "zova.detach.commit") process.send({ type: "zova.detach.committed", incarnation });
});
`;

const program = mkdtempSync(join(tmpdir(), "zova-stand-in-"));

beforeAll(() => {
  // The same script goes under both names, so a launch behaves alike whichever of the two is
  // picked.
  for (const file of ["index.js", "runtime-entry.js"]) writeFileSync(join(program, file), STAND_IN);
  vi.stubEnv("ZOVA_BRAIN_ENTRY", join(program, "index.js"));
  // Set so that the first test can show that the desktop's own value doesn't reach the brain: each
  // start records the value it saw.
  vi.stubEnv("DATABASE_URL", "postgres://mine");
});
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(program, { recursive: true });
});

/** A data directory whose brains behave as told. All that started in it ends with the test. */
function setUp({ onTestFinished }: TestContext, ...behaviours: object[]) {
  // Resolves symbolic links, since on macOS the temporary directory is reached through one.
  const dataDir = realpathSync(mkdtempSync(join(tmpdir(), "zova-brain-")));
  writeFileSync(join(dataDir, "behaviour.json"), JSON.stringify(behaviours));
  const supervisors: BrainSupervisor[] = [];
  // Plain lists: the calls of a mock are forgotten whenever another of these tests begins.
  const log: string[] = [];
  const changes: BrainCoords[] = [];
  const statuses: BrainStatus[] = [];
  const firstStarts: FirstStartReport[] = [];
  // One entry for each process launched here, oldest first, and an empty list before the first.
  // JSON leaves out undefined values, so `recover` and `database` are missing when the brain got
  // no such variable.
  const starts = (): { pid: number; recover?: string; database?: string }[] => {
    const file = join(dataDir, "starts.jsonl");
    return existsSync(file)
      ? readFileSync(file, "utf8")
          .trim()
          .split("\n")
          .map((line) => JSON.parse(line))
      : [];
  };
  // The supervisors stop first, or they would restart what is killed next. The recorded pids then
  // catch brains that were handed over, which no supervisor ends any more. The directory goes last
  // because it holds that record.
  onTestFinished(async () => {
    await Promise.all(supervisors.map((supervisor) => supervisor.stop()));
    for (const { pid } of starts()) if (isProcessAlive(pid)) process.kill(pid, "SIGKILL");
    rmSync(dataDir, { recursive: true, force: true });
  });
  return {
    dataDir,
    log,
    changes,
    statuses,
    firstStarts,
    starts,
    // Gives 0 without a lockfile, so a test can poll until the number is positive.
    lockedPid: () => readLockfile(dataDir)?.pid ?? 0,
    // Each call acts as one more desktop on the same directory, and all of them write to the same
    // lists.
    supervise(): BrainSupervisor {
      const supervisor = new BrainSupervisor({
        dataDir,
        appVersion: "1.0.0",
        onLog: (line) => log.push(line),
        onChange: (coords) => changes.push(coords),
        onStatus: (status) => statuses.push(status),
        onFirstStart: (report) => firstStarts.push(report),
      });
      supervisors.push(supervisor);
      return supervisor;
    },
  };
}

test.concurrent("starts a brain, which a second desktop adopts and leaves running", async (context) => {
  const { dataDir, firstStarts, starts, lockedPid, supervise } = setUp(context, {});
  const first = supervise();
  const coords = await first.start();
  expect(coords).toEqual({
    base: `http://127.0.0.1:${readLockfile(dataDir)?.port}`,
    token: `operator-${lockedPid()}`,
    agentToken: "agent",
  });

  const second = supervise();
  expect(await second.start()).toEqual(coords);
  // One report comes from the spawn and one from the adoption: both count as a successful first
  // start.
  expect(firstStarts.map(({ name }) => name)).toEqual(["brain.ready", "brain.ready"]);
  // The second supervisor has no child, so its handle needs no `commit` before `forget`.
  const handle = await second.prepareDetach();
  handle.forget();
  // A single entry shows that the second desktop spawned nothing, and the missing `database` that
  // the stubbed URL was not passed on.
  expect(starts()).toEqual([{ pid: lockedPid() }]);
  expect(isProcessAlive(lockedPid())).toBe(true);

  // Read before the stop, because the brain removes its lockfile on SIGTERM and `lockedPid` would
  // then give 0.
  const pid = lockedPid();
  await first.stop();
  expect(isProcessAlive(pid)).toBe(false);
});

test.concurrent("brings back a brain that was killed, and has its graph rebuilt", async (context) => {
  const { changes, starts, lockedPid, supervise } = setUp(context, {});
  await supervise().start();
  const killed = lockedPid();
  // SIGKILL skips the script's SIGTERM handler, so the lockfile of the dead brain stays behind and
  // must be ignored by the restart.
  process.kill(killed, "SIGKILL");
  await vi.waitFor(() => expect(changes).toHaveLength(1), 5000);
  expect(changes[0]?.token).toBe(`operator-${lockedPid()}`);
  expect(starts()).toMatchObject([{ pid: killed }, { recover: "1" }]);
});

test.concurrent("goes on trying with longer pauses, and adopts the brain that kept the directory busy", async (context) => {
  // The first start exits with 1 and is retried after 1000 ms, the second exits with 75 and is
  // retried after 2000 ms, and the third stays up. That is a little over 3 s, well within the 8 s
  // below.
  const { log, changes, statuses, firstStarts, supervise } = setUp(context, { exit: 1 }, { exit: 75 }, {});
  expect(await supervise().start()).toBeUndefined();
  await vi.waitFor(() => expect(changes).toHaveLength(1), 8000);
  expect(log.filter((line) => line.startsWith("restarting"))).toEqual([
    "restarting brain in 1000ms (attempt 1)",
    "restarting brain in 2000ms (attempt 2)",
  ]);
  expect(log).toContainEqual(expect.stringContaining("another brain owns this data dir"));
  // The later failure and the final success add no report: the first outcome stands.
  expect(firstStarts).toEqual([{ name: "brain.failed", class: "exit_nonzero" }]);
  expect(statuses).toContainEqual({
    state: "unavailable",
    detail: "the brain exited — ZOVA is restarting it; check the brain log if this repeats",
  });
});

test.concurrent("a log that isn't private keeps the brain from starting, until it is", async (context) => {
  const { dataDir, lockedPid, supervise } = setUp(context, {});
  const logs = join(dataDir, "logs");
  // A plain file where the log directory belongs makes the log impossible to open.
  writeFileSync(logs, "in the way");
  await expect(supervise().start()).rejects.toThrow("runtime_log_unavailable");
  // The rejected `start` has still scheduled a restart, so removing the obstacle is enough and no
  // second call is needed.
  rmSync(logs);
  await vi.waitFor(() => expect(lockedPid()).toBeGreaterThan(0), 5000);
});

test.concurrent("ignores the lockfile of a dead brain, whoever answers at its port now", async (context) => {
  const { dataDir, supervise } = setUp(context, {});
  const asked: unknown[] = [];
  const server = createServer((request, response) => {
    asked.push(request.headers);
    response.end("{}");
  }).listen(0, "127.0.0.1");
  await new Promise((resolve) => server.once("listening", resolve));
  const { port } = server.address() as AddressInfo;
  // The pid is 4194305, one above the highest limit Linux allows, so no process there can have it.
  writeFileSync(join(dataDir, "brain.lock.json"), JSON.stringify({ pid: 2 ** 22 + 1, port, token: "old" }));
  const coords = await supervise().start();
  server.close();
  expect(coords?.base).not.toBe(`http://127.0.0.1:${port}`);
  // The dead pid rules the lockfile out before any request is sent to its port.
  expect(asked).toEqual([]);
});

test.concurrent("replaces the brain of a program that was replaced", async (context) => {
  const { log, lockedPid, supervise } = setUp(context, { runtime: { bundleState: "replaced" } }, {});
  // The refusal check applies to adoption alone, so this supervisor accepts its own child although
  // the child reports a replaced bundle.
  await supervise().start();
  const old = lockedPid();
  const coords = await supervise().start();
  expect(log).toContain("refused to adopt running brain: bundle replaced");
  expect(isProcessAlive(old)).toBe(false);
  expect(coords?.token).toBe(`operator-${lockedPid()}`);
});

test.concurrent("a stop also ends a brain that hangs and was never adopted, and says so", async (context) => {
  const { log, lockedPid, supervise } = setUp(context, {}, { exit: 75 });
  const owner = supervise();
  await owner.start();
  // Stands the owner down, so that it doesn't restart the brain when the other supervisor ends it.
  owner.prepareStop();
  const pid = lockedPid();
  // A suspended process is alive and keeps its lockfile but answers no request and can't act on
  // SIGTERM. The second start therefore spawns, gets exit code 75 and remembers the pid from the
  // lockfile.
  process.kill(pid, "SIGSTOP");

  const supervisor = supervise();
  expect(await supervisor.start()).toBeUndefined();
  await supervisor.stop();
  expect(isProcessAlive(pid)).toBe(false);
  expect(log).toContain(`brain (pid ${pid}) did not stop within 5s — ended it by force`);
});

test.concurrent("hands its brain over, and takes a refused quit back", async (context) => {
  const { lockedPid, supervise } = setUp(context, {});
  const supervisor = supervise();
  await supervisor.start();
  const isSameBrain = supervisor.captureRuntimeIdentity();
  supervisor.prepareStop();
  supervisor.resumeSupervision();
  expect(isSameBrain()).toBe(true);

  const handle = await supervisor.prepareDetach();
  // For an own brain, `forget` before `commit` is refused, as the brain hasn't agreed to live on
  // yet.
  expect(() => handle.forget()).toThrow("runtime_detach_unavailable");
  await handle.commit();
  handle.forget();
  await supervisor.stop();
  expect(isProcessAlive(lockedPid())).toBe(true);
});

test.concurrent("watches a slow brain on after a refused quit, and takes it when it is ready", async (context) => {
  // The lockfile appears as soon as the script listens, but health answers 503 for 3 s. The late
  // watch polls every 2 s, so its first poll reports booting and its second finds the brain ready.
  const { changes, statuses, lockedPid, supervise } = setUp(context, { readyAfterMs: 3000 });
  const supervisor = supervise();
  const started = supervisor.start();
  await vi.waitFor(() => expect(lockedPid()).toBeGreaterThan(0), 5000);
  // Interrupts the wait inside `start`, which then gives undefined although the child is still
  // running.
  supervisor.prepareStop();
  expect(await started).toBeUndefined();
  supervisor.resumeSupervision();
  await vi.waitFor(() => expect(changes).toHaveLength(1), 8000);
  const detail = "listening, replaying memory and opening the graph";
  expect(statuses).toContainEqual(expect.objectContaining({ state: "booting", detail }));
});

// It changes the whole test process, so it runs alone.
test("a program that can't be executed is one more failed start", async (context) => {
  const { dataDir, log, lockedPid, supervise } = setUp(context, {});
  const { execPath } = process;
  process.execPath = join(dataDir, "missing");
  try {
    expect(await supervise().start()).toBeUndefined();
  } finally {
    // The path is read anew for each spawn. It is restored here before the 1000 ms restart pause
    // is over, so the retry finds a real program.
    process.execPath = execPath;
  }
  expect(log).toContainEqual(expect.stringContaining("ENOENT"));
  await vi.waitFor(() => expect(lockedPid()).toBeGreaterThan(0), 5000);
});
