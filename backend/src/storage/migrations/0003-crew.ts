/*
 * Makes the tables through which the agents of a chat work together: grants, handoffs, messages
 * with their reads and acknowledgements, channels, claims, role choices, lane profiles and notes.
 * Rows hang on the chats, tasks and jobs of earlier migrations, and the keys carry the rules: who
 * may appear once, and what may be repeated. It also puts an index on `dispatch_jobs`, so that
 * table and its `cited_handoff_id` must exist before this runs.
 */
import type { Migration } from "./index.ts";

/**
 * The pair of message and job is the key of `peer_reads` and of `peer_acks`, so a job has at most
 * one read and one acknowledgement for a message, while other jobs have their own. A channel name
 * is unique within its chat, not across chats.
 */
export const crew: Migration = {
  name: "0003-crew",
  // `open_claims` covers only rows without `released_at`. A job that claims the same coordinate
  // with the same intent twice fails on the second insert until the first row is released; passing
  // `expires_at` does not free the place, and a refused row holds it too. Two jobs may have open
  // rows for one coordinate, as the index does not compare jobs with each other. `mission_id` has
  // no foreign key, so the database accepts a value there that no job has. `jobs_by_handoff`
  // leaves out jobs that cite nothing, which keeps it small.
  up: (db) =>
    db.exec(`
-- "task_id" is the chat's own task: what the operator grants holds in that chat only.
CREATE TABLE approval_grants (
  id TEXT PRIMARY KEY,
  approval_id TEXT NOT NULL REFERENCES approvals,
  task_id TEXT NOT NULL REFERENCES tasks,
  tool_name TEXT NOT NULL,
  action_class TEXT NOT NULL,
  payload_digest TEXT NOT NULL,
  use_count INTEGER NOT NULL DEFAULT 0,
  expires_at TEXT NOT NULL,
  revoked_at TEXT
) STRICT, WITHOUT ROWID;
CREATE INDEX grants_by_action ON approval_grants (task_id, payload_digest);

-- "packet" is the text as the agent gave it.
CREATE TABLE handoffs (
  id TEXT PRIMARY KEY,
  task_id TEXT NOT NULL REFERENCES tasks,
  job_id TEXT NOT NULL REFERENCES dispatch_jobs,
  title TEXT NOT NULL,
  body TEXT NOT NULL,
  packet TEXT,
  at TEXT NOT NULL
) STRICT, WITHOUT ROWID;
CREATE INDEX handoffs_by_task ON handoffs (task_id, id);
CREATE INDEX jobs_by_handoff ON dispatch_jobs (cited_handoff_id) WHERE cited_handoff_id IS NOT NULL;

-- "mission_id" is the root job of whoever wrote the row.
CREATE TABLE peer_messages (
  id TEXT PRIMARY KEY,
  chat_id TEXT NOT NULL REFERENCES chats,
  mission_id TEXT NOT NULL,
  from_job_id TEXT NOT NULL REFERENCES dispatch_jobs,
  to_kind TEXT NOT NULL,
  to_value TEXT,
  kind TEXT NOT NULL,
  record TEXT NOT NULL,
  at TEXT NOT NULL,
  expires_at TEXT
) STRICT, WITHOUT ROWID;
CREATE INDEX peer_messages_by_chat ON peer_messages (chat_id, id);
CREATE TABLE peer_reads (
  message_id TEXT NOT NULL REFERENCES peer_messages, job_id TEXT NOT NULL REFERENCES dispatch_jobs, at TEXT NOT NULL,
  PRIMARY KEY (message_id, job_id)
) STRICT, WITHOUT ROWID;
CREATE TABLE peer_acks (
  message_id TEXT NOT NULL REFERENCES peer_messages, job_id TEXT NOT NULL REFERENCES dispatch_jobs,
  id TEXT NOT NULL, outcome TEXT NOT NULL, at TEXT NOT NULL,
  PRIMARY KEY (message_id, job_id)
) STRICT, WITHOUT ROWID;
CREATE TABLE peer_channels (
  id TEXT PRIMARY KEY,
  chat_id TEXT NOT NULL REFERENCES chats,
  mission_id TEXT NOT NULL,
  name TEXT NOT NULL,
  created_by_job_id TEXT NOT NULL REFERENCES dispatch_jobs,
  at TEXT NOT NULL,
  UNIQUE (chat_id, name)
) STRICT, WITHOUT ROWID;
CREATE TABLE peer_channel_members (
  channel_id TEXT NOT NULL REFERENCES peer_channels, job_id TEXT NOT NULL REFERENCES dispatch_jobs,
  PRIMARY KEY (channel_id, job_id)
) STRICT, WITHOUT ROWID;

-- A claim that another agent's claim stood against is kept as "refused", so that people see who waits for whom.
CREATE TABLE coordination_claims (
  id TEXT PRIMARY KEY,
  chat_id TEXT NOT NULL REFERENCES chats,
  mission_id TEXT NOT NULL,
  job_id TEXT NOT NULL REFERENCES dispatch_jobs,
  coordinate TEXT NOT NULL,
  intent TEXT NOT NULL CHECK (intent IN ('edit', 'review', 'investigate')),
  refused INTEGER NOT NULL,
  at TEXT NOT NULL,
  expires_at TEXT NOT NULL,
  released_at TEXT
) STRICT, WITHOUT ROWID;
CREATE INDEX claims_by_chat ON coordination_claims (chat_id, id);
CREATE UNIQUE INDEX open_claims ON coordination_claims (job_id, coordinate, intent) WHERE released_at IS NULL;

-- Which roles a chat's crew has, and what was chosen for them; the plan itself is worked out anew for each reader.
CREATE TABLE role_choices (
  chat_id TEXT PRIMARY KEY REFERENCES chats, roles TEXT NOT NULL, pins TEXT NOT NULL, at TEXT NOT NULL
) STRICT, WITHOUT ROWID;

CREATE TABLE lane_profiles (
  vendor TEXT NOT NULL, version INTEGER NOT NULL, profile TEXT NOT NULL, at TEXT NOT NULL,
  PRIMARY KEY (vendor, version)
) STRICT, WITHOUT ROWID;

CREATE TABLE memory_notes (
  id TEXT PRIMARY KEY,
  kind TEXT NOT NULL,
  text TEXT NOT NULL,
  trust TEXT NOT NULL CHECK (trust IN ('low', 'medium', 'high')),
  created_by TEXT NOT NULL,
  chat_id TEXT REFERENCES chats,
  task_id TEXT REFERENCES tasks,
  workspace_path TEXT,
  modules TEXT NOT NULL,
  symbols TEXT NOT NULL,
  topics TEXT NOT NULL,
  created_at TEXT NOT NULL
) STRICT, WITHOUT ROWID;
CREATE INDEX notes_by_task ON memory_notes (task_id, id);
CREATE INDEX notes_by_workspace ON memory_notes (workspace_path, id);
`),
};
