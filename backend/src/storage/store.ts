import { randomBytes } from "node:crypto";
import type { IsoTime } from "@zova/contracts/base/iso-time";
import Database from "better-sqlite3";
import { log } from "../log.ts";
import { type Changes, createChanges } from "./changes.ts";
import { createClock, JUMP_MS, systemTime, type TimeSource } from "./clock.ts";
import { moveDeadlines } from "./deadlines.ts";
import { migrate } from "./migrations/index.ts";

export type SqlValue = string | number | null;
/** A list for "?" marks, a record for "@name" marks. */
type SqlValues = readonly SqlValue[] | Readonly<Record<string, SqlValue>>;

/** The topic of every commit that the revision counts. */
export const ANY_CHANGE = "any change";

/** The database with the brain's one writer, its clock and its ids. */
export interface Store {
  get<Row>(sql: string, values?: SqlValues): Row | undefined;
  all<Row>(sql: string, values?: SqlValues): Row[];
  /** Answers how many rows changed. */
  run(sql: string, values?: SqlValues): number;
  /** A write that no revision counts: a sign of life is no news. */
  quietly<T>(work: () => T): T;
  /** How many rows changed since the store was opened. */
  revision(): number;
  insert(table: string, row: Readonly<Record<string, SqlValue>>): void;
  /** All or nothing. A `write` within a `write` belongs to the outer one. Never waits for anything inside. */
  write<T>(work: () => T): T;
  /** Wakes those who wait for the topic, once the change is durable. */
  announce(topic: string): void;
  wait: Changes["wait"];
  /** The same time for a whole `write`, or one that lies `plusMs` after it. */
  now(plusMs?: number): IsoTime;
  /** 25 characters that sort by creation; the first 8 tell ids apart for people. */
  newId(): string;
  /** Takes over what the wall clock says and answers how far it jumped. Deadlines keep their distance. */
  followClock(): number;
  close(): void;
}

export function openStore(path: string, time: TimeSource = systemTime): Store {
  const db = new Database(path, { timeout: 5000 });
  try {
    return createStore(db, time);
  } catch (error) {
    db.close();
    throw error;
  }
}

function createStore(db: Database.Database, time: TimeSource): Store {
  migrate(db);
  db.pragma("synchronous = NORMAL");
  db.pragma("foreign_keys = ON");
  db.pragma("cache_size = -65536");
  db.pragma("temp_store = MEMORY");

  const statements = new Map<string, Database.Statement<unknown[]>>();
  const changes = createChanges();
  const saved = db.prepare("SELECT last_id, last_time FROM counters").get() as { last_id: number; last_time: number };
  const clock = createClock(time, saved.last_time);
  let lastId = saved.last_id;
  let transactionTime: number | undefined;
  let announced = new Set<string>();
  let quietChanges = 0;

  function prepared(sql: string): Database.Statement<unknown[]> {
    let statement = statements.get(sql);
    if (!statement) {
      statement = db.prepare(sql);
      statements.set(sql, statement);
    }
    return statement;
  }

  const allChanges = (): number => (prepared("SELECT total_changes() AS count").get() as { count: number }).count;

  const revision = (): number => allChanges() - quietChanges;

  function quietly<T>(work: () => T): T {
    const before = allChanges();
    try {
      return work();
    } finally {
      quietChanges += allChanges() - before;
    }
  }

  function write<T>(work: () => T): T {
    if (db.inTransaction) return work();
    followClock();
    return commit(work);
  }

  function followClock(): number {
    const jump = clock.follow();
    if (jump !== 0) moveTime(jump);
    return jump;
  }

  function moveTime(ms: number): void {
    log("warn", `the clock moved by ${Math.round(ms / 1000)} s; deadlines move with it`);
    commit(() => moveDeadlines(store, ms));
  }

  function commit<T>(work: () => T): T {
    prepared("BEGIN IMMEDIATE").run();
    transactionTime = clock.now();
    announced = new Set();
    const before = revision();
    try {
      const result = work();
      prepared("UPDATE counters SET last_id = ?, last_time = ?").run(lastId, transactionTime);
      quietChanges += 1;
      prepared("COMMIT").run();
      if (revision() !== before) announced.add(ANY_CHANGE);
      for (const topic of announced) changes.announce(topic);
      return result;
    } finally {
      transactionTime = undefined;
      // A full disk ends the transaction by itself.
      if (db.inTransaction) prepared("ROLLBACK").run();
    }
  }

  const store: Store = {
    get: <Row>(sql: string, values: SqlValues = []) => prepared(sql).get(values) as Row | undefined,
    all: <Row>(sql: string, values: SqlValues = []) => prepared(sql).all(values) as Row[],
    run: (sql, values = []) => prepared(sql).run(values).changes,
    quietly,
    revision,
    insert: (table, row) => {
      const columns = Object.keys(row);
      prepared(`INSERT INTO ${table} (${columns}) VALUES (${columns.map((name) => `@${name}`)})`).run(row);
    },
    write,
    announce: (topic) => {
      if (db.inTransaction) announced.add(topic);
      else changes.announce(topic);
    },
    wait: changes.wait,
    now: (plusMs = 0) => new Date((transactionTime ?? clock.now()) + plusMs).toISOString(),
    newId: () => {
      lastId += 1;
      return `c${lastId.toString(16).padStart(7, "0")}${randomBytes(9).toString("hex").slice(1)}`;
    },
    followClock,
    close: () => {
      db.pragma("wal_checkpoint(TRUNCATE)");
      db.close();
    },
  };

  const setBack = saved.last_time - time.wall();
  if (setBack > JUMP_MS) moveTime(-setBack);
  return store;
}
