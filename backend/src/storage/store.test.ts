/*
 * Tests the store against a real database file in a fresh directory, with a clock that the tests
 * move by hand. `wall` and `ticks` are shared with the open store, so changing them changes what
 * it reads next. Several tests close the store and open it again on the same file, to see what was
 * saved; they must leave an open one behind for the cleanup.
 */
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Database from "better-sqlite3";
import { afterEach, beforeEach, expect, it } from "vitest";
import { printLogTo } from "../log.ts";
import { NewerDatabaseError } from "./migrations/index.ts";
import { openStore, type Store } from "./store.ts";

const HOUR = 3_600_000;
let directory: string;
let wall: number;
let ticks: number;
let store: Store;
/**
 * Reads the variables at each call, so a store that is already open sees later changes.
 */
const open = () => openStore(join(directory, "zova.db"), { wall: () => wall, monotonic: () => ticks });

/**
 * Real time moves both sources alike; a test that changes `wall` alone makes the clock jump.
 */
function pass(ms: number): void {
  wall += ms;
  ticks += ms;
}

beforeEach(() => {
  printLogTo(() => {});
  directory = mkdtempSync(join(tmpdir(), "zova-store-"));
  wall = Date.parse("2027-01-01T12:00:00.000Z");
  ticks = 0;
  store = open();
});
afterEach(() => {
  store.close();
  rmSync(directory, { recursive: true });
});

it("does all of a change or nothing", () => {
  const set = (key: string) => store.insert("settings", { key, value: "1", updated_at: store.now() });
  const failing = () =>
    store.write(() => {
      set("a");
      // Joins the outer transaction, so "b" is not committed here and goes with "a" when the outer
      // work throws.
      store.write(() => set("b"));
      throw new Error("in the middle");
    });
  expect(failing).toThrow("in the middle");
  expect(store.all("SELECT * FROM settings")).toEqual([]);
});

it("counts changes, but no signs of life", () => {
  const set = (key: string) => store.insert("settings", { key, value: "1", updated_at: store.now() });
  const first = store.revision();
  // Even an empty write updates `counters`; the store takes that row off the count again.
  store.write(() => {});
  store.quietly(() => set("a"));
  expect(store.revision()).toBe(first);
  store.write(() => set("b"));
  expect(store.revision()).toBeGreaterThan(first);
});

it("makes ids that sort by creation, whatever the clock says", () => {
  const ids = [store.newId()];
  // The commit of this write saves the counter of ids, and the reopened store goes on from there.
  store.write(() => ids.push(store.newId()));
  store.close();
  wall -= 24 * HOUR;
  store = open();
  ids.push(store.newId(), store.newId());
  expect([...ids].sort()).toEqual(ids);
  // The first 8 characters are "c" and 7 hex digits of the counter, so four ids give four prefixes
  // without help from the random rest.
  expect(new Set(ids.map((id) => id.slice(0, 8))).size).toBe(4);
});

it("holds the time over a small step back, follows a large one, and keeps the distance of deadlines", () => {
  const expiry = () => store.get<{ expires_at: string }>("SELECT expires_at FROM standing_consents")?.expires_at ?? "";
  const grant = { scope: "machine", granted_by: "desktop", vendors: "[]", at: store.now() };
  store.write(() => store.insert("standing_consents", { ...grant, expires_at: store.now(HOUR) }));
  // The distance between deadline and store time, which must outlast every jump.
  const left = () => Date.parse(expiry()) - Date.parse(store.now());

  pass(1000);
  const before = store.now();
  wall -= 30_000;
  expect(store.followClock()).toBe(0);
  expect(store.now()).toBe(before);
  // Brings `wall` and `ticks` back in step, so that the jumps below come out as exact numbers.
  wall += 30_000;
  store.followClock();

  // The deadline starts at 13:00 on 1 January, moves to 13:00 on 31 December, then to 13:00 on 2
  // January. The store's time is 12:00:01 on the same day each time, which leaves an hour less one
  // second.
  for (const jump of [-24 * HOUR, 48 * HOUR]) {
    wall += jump;
    expect(left(), "until the jump is noticed").toBe(HOUR - 1000);
    expect(store.followClock()).toBe(jump);
    expect(store.now()).toBe(new Date(wall).toISOString());
    expect(left()).toBe(HOUR - 1000);
  }

  store.close();
  // The last commit was the one that moved the deadlines, so the saved time is that of closing and
  // the store finds a step back of exactly 24 hours.
  wall -= 24 * HOUR;
  store = open();
  expect(left(), "set back while the brain was off").toBe(HOUR - 1000);
});

it("survives a full disk", () => {
  const size = store.get<{ page_count: number }>("PRAGMA page_count")?.page_count ?? 0;
  // Leaves room for two more pages, far less than the 200,000 characters to come. The limit
  // belongs to this connection, so it is lifted on the same store.
  store.all(`PRAGMA max_page_count = ${size + 2}`);
  const fill = (count: number) =>
    store.write(() => {
      for (let index = 0; index < count; index += 1) {
        store.insert("settings", { key: `${index}`, value: "x".repeat(2000), updated_at: "" });
      }
    });
  expect(() => fill(100)).toThrow(expect.objectContaining({ code: "SQLITE_FULL" }));
  expect(store.all("SELECT * FROM settings")).toEqual([]);
  store.all(`PRAGMA max_page_count = ${size + 1000}`);
  // Uses the same keys again: a row left from the failed write would clash, and a transaction left
  // open would keep this one from committing.
  fill(100);
  expect(store.all("SELECT * FROM settings")).toHaveLength(100);
});

it("leaves the database of a newer version alone", () => {
  store.write(() => store.run("INSERT INTO migrations VALUES ('9999-from-the-future')"));
  store.close();
  const path = join(directory, "zova.db");
  // Closing has emptied the write-ahead log into the main file, so these bytes are the whole
  // database.
  const before = readFileSync(path);
  expect(open).toThrow(NewerDatabaseError);
  expect(readFileSync(path).equals(before)).toBe(true);

  // The store refuses this file, so the foreign name is removed directly; the cleanup needs a
  // store that it can close.
  const db = new Database(path);
  db.exec("DELETE FROM migrations WHERE name LIKE '9999%'");
  db.close();
  store = open();
});
