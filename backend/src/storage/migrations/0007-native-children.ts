/*
 * Makes the table of children observed under a parent job. A native id is unique only within its
 * parent: two jobs may each have a child "1", but one job cannot have it twice.
 */
import type { Migration } from "./index.ts";

export const nativeChildren: Migration = {
  name: "0007-native-children",
  up: (db) =>
    db.exec(`
CREATE TABLE native_children (
  id TEXT PRIMARY KEY,
  parent_job_id TEXT NOT NULL REFERENCES dispatch_jobs,
  native_child_id TEXT NOT NULL,
  vendor TEXT NOT NULL,
  tool_name TEXT,
  observation_digest TEXT NOT NULL,
  observed_at TEXT NOT NULL,
  ended_at TEXT,
  ended_reason TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  UNIQUE (parent_job_id, native_child_id)
) STRICT, WITHOUT ROWID;
`),
};
