/*
 * Records which job proposed a workflow run, the ordered steps of a run, and the amendments to it.
 * Each step points to a task, and may point to an approval.
 */
import type { Migration } from "./index.ts";

export const plans: Migration = {
  name: "0004-plans",
  // Older runs get null as their proposer. The key of `workflow_steps` lets a place in a run be
  // taken once.
  up: (db) =>
    db.exec(`
ALTER TABLE workflow_runs ADD COLUMN proposed_by_job_id TEXT REFERENCES dispatch_jobs;

-- How far a step is, its task's newest job tells; "ordinal" is its place in the proposal.
CREATE TABLE workflow_steps (
  run_id TEXT NOT NULL REFERENCES workflow_runs,
  ordinal INTEGER NOT NULL,
  task_id TEXT NOT NULL REFERENCES tasks,
  approval_id TEXT REFERENCES approvals,
  PRIMARY KEY (run_id, ordinal)
) STRICT, WITHOUT ROWID;

CREATE TABLE workflow_amendments (
  id TEXT PRIMARY KEY,
  run_id TEXT NOT NULL REFERENCES workflow_runs,
  status TEXT NOT NULL CHECK (status IN ('proposed', 'applied')),
  steps TEXT NOT NULL,
  steps_hash TEXT NOT NULL,
  proposed_by TEXT NOT NULL,
  proposed_at TEXT NOT NULL,
  amended_at TEXT
) STRICT, WITHOUT ROWID;
`),
};
