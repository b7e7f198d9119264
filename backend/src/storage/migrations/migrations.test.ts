/*
 * Proves that a database left at any of the landed migrations opens with its rows intact. Each
 * case builds such a database by hand, writes a chat into it, closes it and lets `openStore` run
 * what is pending. The migrations are read from the directory, so a new file gets its case by
 * itself.
 */
import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Database from "better-sqlite3";
import { afterEach, beforeEach, expect, it } from "vitest";
import { printLogTo } from "../../log.ts";
import { openStore } from "../store.ts";
import type { Migration } from "./index.ts";

/**
 * Four digits and a hyphen keep out `index.ts` and this test.
 */
const files = readdirSync(import.meta.dirname).filter((name) => /^\d{4}-/.test(name));
/**
 * Sorting the names gives the order of running, and `Promise.all` keeps it. Only the first export
 * of a file is taken, so the migration must be its only one.
 */
const landed = await Promise.all(
  files
    .sort()
    .map(async (name) => Object.values<Migration>(await import(join(import.meta.dirname, name)))[0] as Migration),
);

/** A chat with its first turn, in members that every version has. */
const FIRST_CHAT = `
INSERT INTO chats VALUES ('c', 'Shop', 'active', '/shop', 'then', 'then', NULL);
INSERT INTO tasks VALUES ('c', 'c', 'Shop', 'open', 'operator', '/shop', 0, 'then', 'then');
INSERT INTO dispatch_jobs (id, chat_id, task_id, root_job_id, depth, kind, vendor, lane_id, brief, status, created_at)
  VALUES ('j', 'c', 'c', 'j', 0, 'oneshot', 'codex', 'codex', 'GOAL: hello', 'done', 'then');
INSERT INTO stream_chunks VALUES ('c', 1, 'j', 'codex', 'output', 'Hello.', NULL, 'then');
`;

let directory: string;
beforeEach(() => {
  printLogTo(() => {});
  directory = mkdtempSync(join(tmpdir(), "zova-migrations-"));
});
afterEach(() => rmSync(directory, { recursive: true }));

// Case 1 knows the first migration only, case 2 the first two; in the last nothing is pending.
it.each(landed.map(({ name }, index) => [name, landed.slice(0, index + 1)] as const))(
  "keeps what a ZOVA wrote whose newest migration was %s",
  (_name, known) => {
    const path = join(directory, "zova.db");
    const old = new Database(path);
    old.exec("CREATE TABLE migrations (name TEXT PRIMARY KEY) STRICT, WITHOUT ROWID");
    // Each name is recorded as `migrate` does it; otherwise the store would run the same migration
    // again.
    for (const { name, up } of known) {
      up(old);
      old.prepare("INSERT INTO migrations VALUES (?)").run(name);
    }
    old.exec(FIRST_CHAT);
    old.close();

    const store = openStore(path);
    // Names left out, or not known to the directory, would both show here.
    expect(store.all("SELECT name FROM migrations ORDER BY name")).toEqual(landed.map(({ name }) => ({ name })));
    expect(
      store.all(`SELECT chats.title, brief, content FROM chats
        JOIN dispatch_jobs ON chat_id = chats.id JOIN stream_chunks ON run_id = dispatch_jobs.id`),
    ).toEqual([{ title: "Shop", brief: "GOAL: hello", content: "Hello." }]);
    store.close();
  },
);
