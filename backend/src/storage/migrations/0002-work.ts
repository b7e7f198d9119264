/*
 * Adds time figures to jobs and makes tables for the budget of a root job, for control requests
 * with a fixed set of states, and for one running count. It alters `dispatch_jobs`, so it can only
 * run after the migration that makes that table.
 */
import type { Migration } from "./index.ts";

export const work: Migration = {
  name: "0002-work",
  // SQLite adds a NOT NULL column only with a default: older jobs get 0 in `last_batch` and null
  // in `consumed_ms`. The row of `work_changes` is made here, its epoch 16 hex digits from 8
  // random bytes.
  up: (db) =>
    db.exec(`
-- "consumed_ms" is the time that an ended job took from its mission, "last_batch" the last one of its chunks.
ALTER TABLE dispatch_jobs ADD COLUMN consumed_ms INTEGER;
ALTER TABLE dispatch_jobs ADD COLUMN last_batch INTEGER NOT NULL DEFAULT 0;

-- Grows with all that a runner may wait for. The epoch tells this database from any other.
CREATE TABLE work_changes (epoch TEXT NOT NULL, count INTEGER NOT NULL) STRICT;
INSERT INTO work_changes VALUES (lower(hex(randomblob(8))), 0);

CREATE TABLE job_budgets (
  root_job_id TEXT PRIMARY KEY REFERENCES dispatch_jobs,
  pool_ms INTEGER NOT NULL,
  max_descendants INTEGER NOT NULL,
  max_children INTEGER NOT NULL
) STRICT, WITHOUT ROWID;

CREATE TABLE control_intents (
  id TEXT PRIMARY KEY,
  job_id TEXT NOT NULL REFERENCES dispatch_jobs,
  verb TEXT NOT NULL,
  state TEXT NOT NULL CHECK (state IN ('queued', 'delivered', 'applied', 'refused', 'expired', 'superseded')),
  generation INTEGER NOT NULL,
  issuer_kind TEXT NOT NULL,
  issuer_id TEXT,
  payload TEXT NOT NULL,
  detail TEXT,
  acked_at TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT, WITHOUT ROWID;
CREATE INDEX intents_by_job ON control_intents (job_id, id);
`),
};
