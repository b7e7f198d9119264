/*
 * Follows what the brain says of a runner as it takes a lease, reports, becomes independent, is
 * asked to stop and drains, and then how it treats dead, silent and replaced runners. The tests
 * share one brain and one host name, so a later lease or inserted row takes the place of what an
 * earlier test left.
 */
import { randomUUID } from "node:crypto";
import { authorizeRunnerLease, createRunnerRuntimeClient } from "@zova/client/runner-runtime";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestBrain, type TestBrain } from "../testing/test-brain.ts";

let brain: TestBrain;
beforeAll(async () => {
  brain = await startTestBrain();
});
afterAll(() => brain.stop());

const host = "desktop-test";

it("follows a runner from its lease to its end", async () => {
  const coords = { apiBase: brain.baseUrl, operatorToken: brain.token, agentToken: brain.agentToken };
  const broker = createRunnerRuntimeClient(coords);
  const state = async () => (await broker.describe(host)).state;
  // The test's own process stands for the runner: its pid is alive, which describeRunner checks
  // before it looks at most other things.
  const runtime = { host, pid: process.pid, incarnation: randomUUID() };
  const report = { ...runtime, leaseToken: "a".repeat(64), phase: "online" } as const;

  expect(await state()).toBe("absent");
  await expect(broker.observe(report)).rejects.toMatchObject({ status: 403 });
  await authorizeRunnerLease({ ...coords, host, lease: report.leaseToken });
  // The lease creates the host's row, but the pid is null until the first report, which makes the
  // state unknown and not absent.
  expect(await state()).toBe("unknown");
  // Independence needs a row with the same pid and incarnation, and nothing has been observed yet.
  await expect(broker.independent({ ...runtime, sandboxed: false })).rejects.toMatchObject({ status: 409 });

  expect(await broker.observe(report)).toEqual({ stopRequested: false, parentIndependent: false });
  expect(await broker.describe(host)).toEqual({ version: 1, state: "parent_bound", runtime });
  expect(await brain.agent.getRunner({ host })).toMatchObject({ live: true, runner: runtime });
  await broker.independent({ ...runtime, sandboxed: false });
  expect(await broker.describe(host)).toEqual({ version: 1, state: "independent", runtime, sandboxed: false });
  // Another incarnation matches no row, so the request changes nothing and the answer merely
  // describes the host as it is.
  expect((await broker.stop({ ...runtime, incarnation: randomUUID() })).state).toBe("independent");
  expect((await broker.stop(runtime)).state).toBe("stopping");
  // The runner learns of the stop request from the answer to its next report.
  expect(await broker.observe(report)).toEqual({ stopRequested: true, parentIndependent: true });
  await broker.observe({ ...report, phase: "drained" });
  expect(await state()).toBe("drained");
  // The runner was seen just now, but getRunner passes over drained rows.
  expect((await brain.agent.getRunner()).live).toBe(false);

  // A new lease replaces the host's row, so the hash of the older token matches nothing any more.
  await authorizeRunnerLease({ ...coords, host, lease: "b".repeat(64) });
  await expect(broker.observe(report), "an older lease").rejects.toMatchObject({ code: "runner.fenced" });
});

it("doesn't take a dead or silent runner for a live one", async () => {
  const seen = (pid: number, at: string) => {
    brain.store.run("DELETE FROM runner_hosts");
    brain.store.insert("runner_hosts", {
      host,
      lease_hash: "",
      lease_at: at,
      pid,
      incarnation: randomUUID(),
      last_seen_at: at,
    });
    return brain.operator.runnerRuntimeDescribe({ host });
  };
  // The pid is 4,194,305, above the highest that Linux gives out. The row was seen just now, yet
  // the missing process decides.
  expect((await seen(2 ** 22 + 1, brain.store.now())).state).toBe("absent");
  // Here the process lives, but 7000 ms of silence exceed the 6000 ms allowed.
  expect((await seen(process.pid, brain.store.now(-7000))).state).toBe("unknown");
});

it("shows chats to the runner that holds the lease, and to nobody else with the agents' token", async () => {
  const chat = await brain.operator.createChat({ workspacePath: brain.workspace });
  const first = await brain.runnerOf(host);
  expect(await first.listChats()).toEqual([chat]);
  const second = await brain.runnerOf(host);
  // The replaced runner gets an empty list and no error, whereas asking for a single chat is
  // refused.
  expect([await first.listChats(), await second.listChats()]).toEqual([[], [chat]]);
  await expect(first.getChat(chat.id)).rejects.toMatchObject({ code: "partition.mismatch" });
});
