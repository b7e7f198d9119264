/*
 * Runs the lock with real sockets in temporary directories, every start inside this one process.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { holdSingleInstance } from "./single-instance.ts";

test("of several starts at once one holds the lock, and hears of the others", async () => {
  // Longer than a socket's path may be.
  const parent = mkdtempSync(join(tmpdir(), "zova-lock-"));
  const dataDir = join(parent, "a".repeat(120));
  const launches: string[] = [];
  const start = () => holdSingleInstance({ dataDir, onSecondLaunch: (_, cwd) => void launches.push(cwd) });

  // The kernel refuses a taken name within one process too, so six calls here compete as six
  // programs would.
  const starts = await Promise.all(Array.from({ length: 6 }, start));
  const [holder, ...more] = starts.filter((lock) => lock !== null);
  expect(more).toEqual([]);
  // The holder notes a launch in the same turn in which it answers, so all five are listed once
  // the losers have returned.
  expect(launches).toEqual(Array(5).fill(process.cwd()));

  holder!.release();
  const next = await start();
  expect(next).not.toBeNull();
  next!.release();
  rmSync(parent, { recursive: true });
});

test("a caller that never comes to an end is left", async () => {
  const dataDir = mkdtempSync(join(tmpdir(), "zova-lock-"));
  const holder = await holdSingleInstance({ dataDir, onSecondLaunch() {} });
  await new Promise((closed) => {
    // 8 MiB without a line end passes the 4 MiB limit, so the holder destroys the connection.
    const caller = connect(join(dataDir, "instance.sock"), () => caller.write(Buffer.alloc(8 * 1024 * 1024, "a")));
    caller.on("error", () => {}).on("close", closed);
  });
  // Null shows that the holder still answers an ordinary start afterwards.
  expect(await holdSingleInstance({ dataDir, onSecondLaunch() {} })).toBeNull();
  holder!.release();
  rmSync(dataDir, { recursive: true });
});
