/*
 * Starts the built brain and runner over a temporary data directory, kills one of them with
 * SIGKILL while a fake agent works, and checks what becomes of its job. The brain starts first,
 * since the runner needs the address and tokens that its start returns. The helpers find the brain
 * anew through its lockfile on each call, so they go on working after a restart has changed its
 * port or token.
 */
import { mkdtempSync, readFileSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { readLockfile, ZovaApiClient } from "@zova/client";
import { areBuilt, programs } from "@zova/client/testing/programs";
import { startTimeOf } from "@zova/core/process-family";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { BrainSupervisor } from "../lib/brain.ts";
import { RunnerSupervisor } from "../lib/runner-supervisor.ts";

// The built programs, killed in the middle of an agent's work.

let dataDir: string;
let brain: BrainSupervisor;
let runner: RunnerSupervisor;

beforeEach(async () => {
  // The system's temporary directory can be a symbolic link, as on macOS, so the resolved path is
  // used throughout.
  dataDir = realpathSync(mkdtempSync(join(tmpdir(), "zova-programs-")));
  vi.stubEnv("ZOVA_FAKE_VENDOR", "1");
  vi.stubEnv("ZOVA_RUNNER_ENTRY", programs.runner);
  vi.stubEnv("ZOVA_BRAIN_ENTRY", programs.brain);
  brain = new BrainSupervisor({ dataDir, appVersion: "0.1.0", onChange: () => {} });
  runner = new RunnerSupervisor({ host: "desktop-test", dataDir, timing: { restartBaseMs: 100 } });
  const coords = await brain.start();
  await runner.start({
    apiBase: coords?.base ?? "",
    operatorToken: coords?.token ?? "",
    agentToken: coords?.agentToken ?? "",
    fullAuto: false,
    warmSessionPool: false,
  });
});
afterEach(async () => {
  // Stops in the reverse order of the start; the directory goes last, as both programs were given
  // it.
  await runner.stop();
  brain.prepareStop();
  await brain.stop();
  vi.unstubAllEnvs();
  rmSync(dataDir, { recursive: true, force: true });
});

/** The operator's client of the brain that lives now. */
function operator(): ZovaApiClient {
  const lock = readLockfile(dataDir);
  return new ZovaApiClient(`http://127.0.0.1:${lock?.port}`, fetch, lock?.token);
}

async function begin(brief: string): Promise<string> {
  const { id } = await operator().enqueueDispatch({ vendor: "fake", brief, workspacePath: dataDir });
  // Output from the agent proves that it is at work, so a kill after this lands in the middle of
  // the job.
  await vi.waitUntil(async () => (await textOf(id)).includes("began"), { timeout: 10_000 });
  return id;
}

async function textOf(runId: string): Promise<string> {
  return (await operator().listStreamChunks({ runId })).map(({ content }) => content).join("");
}

async function endOf(jobId: string) {
  // A request that fails while the brain is down counts as "not ended yet", and the polling goes
  // on.
  const job = () =>
    operator()
      .getDispatchJob(jobId)
      .catch(() => undefined);
  return vi.waitUntil(async () => ((await job())?.endedAt ? job() : undefined), { timeout: 20_000, interval: 100 });
}

test.runIf(areBuilt)("a killed runner's agent is ended, and its job isn't run again", async () => {
  const id = await begin("wait 60");
  // The file's keys are process ids; the only job so far makes the first one the agent's.
  const [agent] = Object.keys(JSON.parse(readFileSync(join(dataDir, "runner-children.json"), "utf8"))).map(Number);
  expect(startTimeOf(agent ?? 0)).toBeDefined();
  process.kill((await operator().getRunner()).runner?.pid ?? 0, "SIGKILL");
  expect(await endOf(id)).toMatchObject({ status: "interrupted" });
  expect(await endOf(await begin("say hello"))).toMatchObject({ status: "done" });
  expect(startTimeOf(agent ?? 0)).toBeUndefined();
  // A second run of the job would have written "began" again.
  expect((await textOf(id)).match(/began/g)).toHaveLength(1);
});

test.runIf(areBuilt)("a killed brain comes back to an agent that worked on", async () => {
  const id = await begin("wait 3");
  process.kill(readLockfile(dataDir)?.pid ?? 0, "SIGKILL");
  expect(await endOf(id)).toMatchObject({ status: "done" });
  // One "began" followed by "is done" shows a single run whose later output still reached the new
  // brain.
  expect((await textOf(id)).match(/began|is done/g)).toEqual(["began", "is done"]);
});
