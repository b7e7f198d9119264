import { existsSync, mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { isProcessAlive } from "@zova/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { RUNNER_TIMING, type RunnerCoords, RunnerSupervisor, restartDelay } from "./runner-supervisor.ts";
import { createRunnerRuntimeSpawn } from "./runtime-process-spawn.ts";

/** A runner as the supervisor sees one; it keeps what it was started with. */
const STAND_IN = `
const { appendFileSync, readFileSync, rmSync } = require("node:fs");
const { ZOVA_DATA_DIR, ZOVA_RUNNER_SECRETS_FILE, ZOVA_OPERATOR_TOKEN } = process.env;
const secrets = JSON.parse(readFileSync(ZOVA_RUNNER_SECRETS_FILE, "utf8"));
rmSync(ZOVA_RUNNER_SECRETS_FILE);
appendFileSync(ZOVA_DATA_DIR + "/starts.jsonl", JSON.stringify({ pid: process.pid, ...secrets, leaked: ZOVA_OPERATOR_TOKEN }) + "\\n");
process.on("SIGTERM", () => process.env.DEAF || process.exit(0));
process.on("message", ({ type, incarnation }) => {
  if (type === "zova.detach.request") process.send({ type: "zova.detach.ready", incarnation: "${crypto.randomUUID()}" });
  if (type === "zova.detach.commit") process.send({ type: "zova.detach.committed", incarnation });
});
setInterval(() => {}, 1000);
`;

const HOST = "desktop-test";
const independent = {
  version: 1,
  state: "independent",
  runtime: { host: HOST, pid: 77, incarnation: crypto.randomUUID() },
  sandboxed: false,
};

let dataDir: string;
let server: Server;
let coords: RunnerCoords;
let log: string[];
let asked: string[];
/** What the brain of a test answers. */
let brain: { live: boolean; host: string; states: object[] };
let supervisor: RunnerSupervisor;

beforeEach(async () => {
  dataDir = realpathSync(mkdtempSync(join(tmpdir(), "zova-runner-")));
  mkdirSync(join(dataDir, "program"));
  writeFileSync(join(dataDir, "program", "runner-entry.js"), STAND_IN);
  vi.stubEnv("ZOVA_RUNNER_ENTRY", join(dataDir, "program", "runner-entry.js"));
  vi.stubEnv("ZOVA_OPERATOR_TOKEN", "the operator's");
  brain = { live: true, host: HOST, states: [{ version: 1, state: "absent" }] };
  asked = [];
  server = createServer((request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? "", "http://brain");
    asked.push(`${request.method} ${pathname} ${request.headers.authorization}`);
    response.end(JSON.stringify(answer(pathname, searchParams)));
  }).listen(0, "127.0.0.1");
  await new Promise((resolve) => server.once("listening", resolve));
  const apiBase = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  coords = { apiBase, agentToken: "agent", operatorToken: "operator", fullAuto: false, warmSessionPool: false };
  log = [];
  supervisor = supervise();
});

afterEach(async () => {
  await supervisor.stop(500);
  for (const { pid } of starts()) if (isProcessAlive(pid)) process.kill(pid, "SIGKILL");
  server.closeAllConnections();
  server.close();
  vi.unstubAllEnvs();
  for (const directory of [dataDir, `${dataDir}-logs`]) rmSync(directory, { recursive: true, force: true });
});

function answer(path: string, query: URLSearchParams): unknown {
  if (path === "/api/runner/leases") return { ok: true };
  if (path.startsWith("/api/runner/runtime/")) return brain.states.length > 1 ? brain.states.shift() : brain.states[0];
  const pid = starts().at(-1)?.pid;
  const known = brain.live && pid && isProcessAlive(pid);
  if (brain.host !== HOST && !query.has("host")) return { live: true, runner: { host: brain.host, pid: 1 } };
  return known ? { live: true, runner: { host: HOST, pid } } : { live: false, runner: null };
}

function supervise(timing: Partial<typeof RUNNER_TIMING> = {}): RunnerSupervisor {
  return new RunnerSupervisor({
    host: HOST,
    dataDir,
    onLog: (line) => log.push(line),
    spawn: createRunnerRuntimeSpawn(`${dataDir}-logs`, dataDir),
    timing: {
      startupTimeoutMs: 2000,
      startupPollMs: 20,
      restartBaseMs: 20,
      restartCapMs: 50,
      watchdogIntervalMs: 50,
      adoptionReprobeMs: 20,
      maxAdoptionProbes: 3,
      ...timing,
    },
  });
}

function starts(): { pid: number; leaseToken: string; agentToken: string; leaked?: string }[] {
  const file = join(dataDir, "starts.jsonl");
  return existsSync(file)
    ? readFileSync(file, "utf8")
        .trim()
        .split("\n")
        .map((line) => JSON.parse(line))
    : [];
}

test("starts one runner under a lease of its own, and ends it", async () => {
  expect(await supervisor.start(coords)).toEqual({ started: true, live: true, sandboxed: false });
  expect(await supervisor.start(coords)).toMatchObject({ started: false, live: true });
  expect(starts()).toEqual([
    { pid: expect.any(Number), agentToken: "agent", leaseToken: expect.stringMatching(/^[0-9a-f]{64}$/) },
  ]);
  expect(asked).toContain("PUT /api/runner/leases Bearer operator");
  await supervisor.stop();
  expect(isProcessAlive(starts()[0]?.pid ?? 0)).toBe(false);
  expect(supervisor.getStatus()).toEqual({ phase: "stopped", host: HOST, sandboxed: false, restartAttempt: 0 });
});

test("brings a runner back that dies, but not for ever", async () => {
  supervisor = supervise({ maxRestartAttempts: 2 });
  await supervisor.start(coords);
  for (const count of [2, 3]) {
    process.kill(starts().at(-1)?.pid ?? 0, "SIGKILL");
    await vi.waitFor(() => expect(starts()).toHaveLength(count), 5000);
    await vi.waitFor(() => expect(supervisor.getStatus().phase).toBe("live"), 5000);
  }
  process.kill(starts().at(-1)?.pid ?? 0, "SIGKILL");
  await vi.waitFor(() => expect(supervisor.getStatus().phase).toBe("degraded"), 5000);
  expect(supervisor.getStatus().note).toBe(
    "runner exited unexpectedly (signal SIGKILL); automatic restart limit reached",
  );
  expect(new Set(starts().map(({ leaseToken }) => leaseToken)).size).toBe(3);
});

test("replaces a runner that the brain no longer hears", async () => {
  await supervisor.start(coords);
  brain.live = false;
  await vi.waitFor(() => expect(isProcessAlive(starts()[0]?.pid ?? 0)).toBe(false));
  brain.live = true;
  await vi.waitFor(() => expect(starts()).toHaveLength(2), 5000);
  await vi.waitFor(() => expect(supervisor.getStatus().phase).toBe("live"), 5000);
});

test("ends a runner by force that doesn't listen", async () => {
  vi.stubEnv("DEAF", "1");
  await supervisor.start(coords);
  await supervisor.stop(200);
  expect(isProcessAlive(starts()[0]?.pid ?? 0)).toBe(false);
});

test("adopts the runner that lives on its own, and asks it to end at a stop", async () => {
  brain.states = [independent];
  expect(await supervisor.start(coords)).toMatchObject({ started: false, live: true });
  expect(starts()).toEqual([]);
  brain.states = [
    { ...independent, state: "stopping" },
    { ...independent, state: "drained" },
  ];
  await supervisor.stopKnown({ apiBase: coords.apiBase, operatorToken: "new" });
  expect(supervisor.getStatus().phase).toBe("stopped");
  expect(asked).toContain("POST /api/runner/runtime/stop Bearer new");
});

test("starts a runner when the adopted one is gone", async () => {
  brain.states = [independent, { version: 1, state: "absent" }];
  await supervisor.start(coords);
  await vi.waitFor(() => expect(starts()).toHaveLength(1), 5000);
});

test("starts nothing beside a runner that can't be proven gone", async () => {
  brain.states = [{ version: 1, state: "unknown" }];
  await supervisor.start(coords);
  await vi.waitFor(() => expect(supervisor.getStatus().phase).toBe("degraded"));
  expect(supervisor.getStatus()).toMatchObject({
    lifecycleUnknown: true,
    note: expect.stringContaining("still answers 'unknown' after 3 bounded re-probes"),
  });
  await expect(supervisor.stopKnown({ apiBase: coords.apiBase, operatorToken: "operator" })).rejects.toThrow(
    "runtime_stop_unproven",
  );
  expect(starts()).toEqual([]);
  expect(asked.some((line) => line.startsWith("PUT"))).toBe(false);
});

test("leaves a runner alone that another program started", async () => {
  brain.host = "somebody-else";
  const note = "Runner live (started outside the app).";
  expect(await supervisor.start(coords)).toEqual({ started: false, live: true, sandboxed: false, note });
  expect(supervisor.getStatus()).toMatchObject({ phase: "degraded", note });
});

test("hands its runner over", async () => {
  await supervisor.start(coords);
  const handle = await supervisor.prepareDetach();
  const pid = starts()[0]?.pid ?? 0;
  expect(handle?.registration).toMatchObject({ host: HOST, pid, sandboxed: false, confinement: "per_child" });
  expect(() => handle?.forget()).toThrow("runtime_detach_unavailable");
  await handle?.commit();
  handle?.forget();
  await supervisor.stop();
  expect(isProcessAlive(pid)).toBe(true);
});

test("a stop makes a start void that is still on its way", async () => {
  const started = supervisor.start(coords);
  await supervisor.stop();
  expect(await started).toMatchObject({ started: false, note: "runner start superseded" });
  expect(starts().some(({ pid }) => isProcessAlive(pid))).toBe(false);
});

test("waits longer after each failure", () => {
  const delays = [1, 2, 3, 4, 5, 6].map((failures) => restartDelay(failures, RUNNER_TIMING, 1));
  expect(delays).toEqual([1200, 2400, 4800, 9600, 19_200, 30_000]);
});
