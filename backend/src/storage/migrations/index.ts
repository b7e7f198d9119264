import type Database from "better-sqlite3";
import { core } from "./0001-core.ts";
import { work } from "./0002-work.ts";
import { crew } from "./0003-crew.ts";
import { plans } from "./0004-plans.ts";
import { checkouts } from "./0005-checkouts.ts";
import { vendorQuota } from "./0006-vendor-quota.ts";
import { nativeChildren } from "./0007-native-children.ts";

export interface Migration {
  name: string;
  up(db: Database.Database): void;
}

/** In the order in which they run. A landed one is never edited, renamed or moved: what it did stays in people's databases. */
const migrations: readonly Migration[] = [core, work, crew, plans, checkouts, vendorQuota, nativeChildren];

export class NewerDatabaseError extends Error {
  constructor() {
    super("The data directory was written by a newer ZOVA.");
  }
}

export function migrate(db: Database.Database): void {
  const isNew = db.prepare("SELECT 1 FROM sqlite_schema WHERE name = 'migrations'").get() === undefined;
  const done = new Set(isNew ? [] : db.prepare("SELECT name FROM migrations").pluck().all());
  const known = new Set(migrations.map((migration) => migration.name));
  if ([...done].some((name) => !known.has(name as string))) throw new NewerDatabaseError();

  db.pragma("journal_mode = WAL");
  const pending = migrations.filter((migration) => !done.has(migration.name));
  if (pending.length === 0) return;
  // Tables may be rebuilt under the rows that point to them; the check at the end sees what is left.
  db.pragma("foreign_keys = OFF");
  db.transaction(() => {
    if (isNew) db.exec("CREATE TABLE migrations (name TEXT PRIMARY KEY) STRICT, WITHOUT ROWID");
    for (const migration of pending) {
      migration.up(db);
      db.prepare("INSERT INTO migrations VALUES (?)").run(migration.name);
    }
    const broken = db.pragma("foreign_key_check") as unknown[];
    if (broken.length > 0) throw new Error("The database could not be brought to this version: rows point to nothing.");
  }).immediate();
}
