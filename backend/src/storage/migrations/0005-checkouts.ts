/*
 * Makes one table for the checkout of a task and one for the jobs that held it, generation by
 * generation.
 */
import type { Migration } from "./index.ts";

export const checkouts: Migration = {
  name: "0005-checkouts",
  // `task_id` is unique whatever the state, so a retired row still blocks a second one for its
  // task. A generation has at most one binding, and `adopted_from` can link a binding to an
  // earlier one.
  up: (db) =>
    db.exec(`
CREATE TABLE task_checkouts (
  id TEXT PRIMARY KEY,
  task_id TEXT NOT NULL UNIQUE REFERENCES tasks,
  workspace_path TEXT NOT NULL,
  generation INTEGER NOT NULL,
  state TEXT NOT NULL CHECK (state IN ('reserved', 'materialized', 'retired')),
  materialized_path TEXT,
  materialized_at TEXT,
  retired_at TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT, WITHOUT ROWID;

-- Who had the checkout in each of its generations.
CREATE TABLE checkout_bindings (
  id TEXT PRIMARY KEY,
  checkout_id TEXT NOT NULL REFERENCES task_checkouts,
  generation INTEGER NOT NULL,
  job_id TEXT NOT NULL REFERENCES dispatch_jobs,
  agent_id TEXT NOT NULL,
  lease_hash TEXT NOT NULL,
  adopted_from TEXT REFERENCES checkout_bindings,
  bound_at TEXT NOT NULL,
  disclosure TEXT,
  terminal_status TEXT,
  terminal_at TEXT,
  UNIQUE (checkout_id, generation)
) STRICT, WITHOUT ROWID;
CREATE INDEX bindings_by_job ON checkout_bindings (job_id);
`),
};
