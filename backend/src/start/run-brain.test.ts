/*
 * Runs the brain as child processes on a data directory made for each test, and checks how it
 * copes with a rival, hard kills, a taken port, a database that it can't use and the loss of its
 * desktop. A test starts a child, waits until the lockfile names that child, and then talks to it
 * through a client made from the lockfile. Every child is put on a list when it is spawned, so
 * that whatever a test leaves running is killed after it.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, openSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { join } from "node:path";
import {
  BRAIN_EXIT_DATA_DIR_BUSY,
  commitRuntimeDetach,
  lockfileTokenRebase,
  readLockfile,
  requestRuntimeDetach,
  ZovaApiClient,
} from "@zova/client";
import { programs } from "@zova/client/testing/programs";
import Database from "better-sqlite3";
import { afterEach, beforeEach, expect, it } from "vitest";
import { makeDataDir } from "../testing/test-brain.ts";

// The real program, killed and crowded as it happens on people's machines.

let dataDir: string;
let children: ChildProcess[];

beforeEach(async () => {
  dataDir = await makeDataDir();
  children = [];
});
afterEach(async () => {
  // All exits are awaited before the directory is removed, as a living brain would still have
  // files open in it. Children that have ended already pass straight through.
  await Promise.all(children.map((child) => end(child, "SIGKILL")));
  rmSync(dataDir, { recursive: true });
});

function start(): ChildProcess {
  // The variable sends the child to the test's own directory, away from the one that it would use
  // by default.
  const env = { ...process.env, ZOVA_DATA_DIR: dataDir };
  const child = spawn(process.execPath, [programs.brain], { env, stdio: "ignore" });
  children.push(child);
  return child;
}

async function end(child: ChildProcess, signal: NodeJS.Signals): Promise<number | null> {
  // The exit event comes once, so waiting for it after the child has ended would hang. A child
  // killed by a signal has no exit code, only a signalCode, so both are looked at.
  if (child.exitCode !== null || child.signalCode !== null) return child.exitCode;
  child.kill(signal);
  const [code] = await once(child, "exit");
  return code;
}

/** The operator's client of the brain that runs as `child`. */
async function ready(child: ChildProcess): Promise<ZovaApiClient> {
  for (;;) {
    // A brain that gave up will never write its lockfile. Its exit ends the wait, which has no
    // time limit of its own.
    if (child.exitCode !== null) throw new Error(`The brain ended with ${child.exitCode}.`);
    const lock = readLockfile(dataDir);
    // A killed brain leaves its lockfile behind. Until the pid is that of this child, the port and
    // the token in it belong to another run.
    if (lock?.pid === child.pid) return new ZovaApiClient(`http://127.0.0.1:${lock?.port}`, fetch, lock?.token);
    await new Promise((resolve) => setTimeout(resolve, 10));
  }
}

it("lets one brain have a data directory", async () => {
  // The pid of a living stranger in a stale claim stops nobody.
  writeFileSync(join(dataDir, "brain.start.json"), JSON.stringify({ pid: process.pid, startedAt: "" }));
  const pair = [start(), start()];
  // The one that doesn't get the directory exits by itself while the other runs on, so the first
  // exit is the loser's.
  const [code] = await Promise.race(pair.map((child) => once(child, "exit")));
  expect(code).toBe(BRAIN_EXIT_DATA_DIR_BUSY);
  const alive = pair.find((child) => child.exitCode === null) as ChildProcess;
  expect((await (await ready(alive)).health()).status).toBe("ok");
  // An orderly stop ends with 0 and takes the lockfile along, which a hard kill can't do.
  expect(await end(alive, "SIGTERM")).toBe(0);
  expect(existsSync(join(dataDir, "brain.lock.json"))).toBe(false);
});

it("comes back from a hard kill with everything that it acknowledged", async () => {
  const first = start();
  const operator = await ready(first);
  const before = readLockfile(dataDir);
  const { id: taskId } = await operator.createChat({ workspacePath: dataDir });
  const acknowledged: string[] = [];
  // Four writers send without a pause, so the kill falls among open requests. Each text is used
  // once, such as "3-17" for the third writer, and counts as acknowledged only after the brain has
  // answered.
  const writers = [1, 2, 3, 4].map(async (writer) => {
    // The loop has no end of its own: the first request that fails after the kill throws and so
    // ends its writer.
    for (let count = 0; ; count += 1) {
      const content = `${writer}-${count}`;
      const chunk = { taskId, laneId: "zova-chat", claimKey: content, kind: "milestone", content } as const;
      if ((await operator.claimStreamChunk(chunk)).claimed) acknowledged.push(content);
    }
  });
  // Attached before the kill, so the rejections that it causes have a handler by the time they
  // come.
  const settled = Promise.allSettled(writers);
  while (acknowledged.length < 100) await new Promise((resolve) => setTimeout(resolve, 5));
  await end(first, "SIGKILL");
  await settled;

  await ready(start());
  const after = readLockfile(dataDir);
  // The port outlives the brain and the token doesn't, so an old client still has the right
  // address but needs the new token.
  expect(after?.port).toBe(before?.port);
  expect(after?.token).not.toBe(before?.token);

  // A client that was made for the killed brain finds the new one.
  const rebase = lockfileTokenRebase({ dataDir, baseUrl: "", tokenField: "token" });
  const client = new ZovaApiClient(`http://127.0.0.1:${before?.port}`, fetch, before?.token, undefined, rebase);
  const chunks: { seq: number; content: string }[] = [];
  // The made-up first page only opens the loop: the body replaces it before anything is pushed.
  // Each round asks for what follows the last seq, and an empty page ends it.
  for (let page = [{ seq: 0, content: "" }]; page.length > 0; chunks.push(...page)) {
    page = await client.listStreamChunks({ taskId, afterSeq: chunks.at(-1)?.seq ?? 0 });
  }
  // The seqs must be 1, 2, 3 and so on, without a gap or a repeat.
  expect(chunks.map(({ seq }) => seq)).toEqual(chunks.map((_, index) => index + 1));
  const contents = chunks.map(({ content }) => content);
  expect(new Set(contents).size).toBe(contents.length);
  // This holds in one direction only: the kill may have cut off the answer for a chunk that was
  // stored, so there can be more chunks than acknowledged ones, but not fewer.
  expect(contents).toEqual(expect.arrayContaining(acknowledged));
  const db = new Database(join(dataDir, "zova.db"), { readonly: true });
  expect(db.pragma("integrity_check", { simple: true })).toBe("ok");
  db.close();
});

it("moves to another port when its own is taken, and never follows a dead brain's lockfile", async () => {
  const first = start();
  await ready(first);
  const lock = readLockfile(dataDir);
  // The hard kill leaves a lockfile with a dead pid, a port and a token, which is the state that
  // the rest of the test is about.
  await end(first, "SIGKILL");
  const seen: string[] = [];
  // Takes the dead brain's port and notes the authorization header of each request. An empty list
  // at the end shows that no request, and so no token, went to the stranger.
  const squatter = createServer((request, response) => {
    seen.push(request.headers.authorization ?? "");
    response.end("{}");
  }).listen(lock?.port, "127.0.0.1");
  await once(squatter, "listening");
  try {
    // The lockfile is still there, but no brain stands behind its pid, so the client is offered
    // nothing from it.
    expect(lockfileTokenRebase({ dataDir, baseUrl: "", tokenField: "token" })()).toBeUndefined();
    await ready(start());
    expect(readLockfile(dataDir)?.port).not.toBe(lock?.port);
    expect(seen).toEqual([]);
  } finally {
    squatter.close();
  }
});

it("answers those who wait before it ends", async () => {
  const child = start();
  const operator = await ready(child);
  const { id: taskId } = await operator.createChat({ workspacePath: dataDir });
  // Nothing is written to this chat, so each of the 64 requests would wait its 25 seconds if the
  // stop didn't answer it.
  const waits = Array.from({ length: 64 }, () => operator.listStreamChunks({ taskId, waitMs: 25_000 }));
  // Sent after the waiting requests; its round trip gives them time to arrive before the signal.
  await operator.getFleet();
  const started = performance.now();
  expect(await end(child, "SIGTERM")).toBe(0);
  // After 4000 ms the brain's process ends itself by force, so a shorter time shows that it got
  // through its stop.
  expect(performance.now() - started).toBeLessThan(4000);
  for (const answer of await Promise.all(waits)) expect(answer).toEqual([]);
});

it.each([
  [
    "of a newer version",
    (path: string) => new Database(path).exec("INSERT INTO migrations VALUES ('9999-newer')").close(),
  ],
  ["that is damaged", (path: string) => writeFileSync(path, "no database".repeat(1000))],
])("leaves a database alone %s", async (_what, change) => {
  // A first run makes a real database and an orderly stop closes it, so the change below is made
  // to a file that nobody uses.
  const child = start();
  await ready(child);
  await end(child, "SIGTERM");
  const path = join(dataDir, "zova.db");
  change(path);
  const before = readFileSync(path);
  const [code] = await once(start(), "exit");
  expect(code).toBe(70);
  // Compared byte by byte: a brain that can't use the database must not have written to it either.
  expect(readFileSync(path).equals(before)).toBe(true);
});

it("goes with the desktop that started it, unless it was handed over", async () => {
  const path = join(dataDir, "brain.log");
  writeFileSync(path, "an older line\n");
  const startSupervised = () => {
    // Stream 3 is the log and stream 4 the channel to the parent. A file opened with "r+" is
    // written from its first byte, so the older line survives only if the brain goes to the end by
    // itself, as the last check demands.
    const child = spawn(process.execPath, [programs.brainRuntime], {
      env: { ...process.env, ZOVA_DATA_DIR: dataDir },
      stdio: ["ignore", "ignore", "ignore", openSync(path, "r+"), "ipc"],
    });
    children.push(child);
    return child;
  };
  const bound = startSupervised();
  await ready(bound);
  // Closing the channel is what the child sees when its desktop ends.
  bound.disconnect();
  expect((await once(bound, "exit"))[0]).toBe(0);

  const independent = startSupervised();
  const operator = await ready(independent);
  // The handover has to be committed before the channel closes, or the brain would take the
  // closing for the end of its desktop and stop.
  await commitRuntimeDetach(independent, await requestRuntimeDetach(independent));
  independent.disconnect();
  // Leaves time for a brain that wrongly follows its desktop to be gone before it is asked.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect((await operator.health()).status).toBe("ok");
  expect(readFileSync(path, "utf8")).toMatch(/^an older line\n\{.*ready on port/);
});
