/*
 * Creates the tables and indexes that the brain's data starts from. Tasks may belong to a chat,
 * chunks and jobs belong to a task, and tokens, receipts, question sets and loops point to a job.
 * Every table is STRICT, so a value that doesn't fit its column's type is refused. All but
 * counters and events are WITHOUT ROWID, so their rows lie in the order of the primary key: the
 * chunks of a task are next to each other by seq and are read as one range. Points in time are
 * text, except for the counter's last_time.
 */
import type { Migration } from "./index.ts";

/**
 * Meant for a database without these tables: no statement says IF NOT EXISTS, so a second run
 * fails at counters. A status or kind that a CHECK doesn't list is refused on insert and update,
 * so a new one in the code needs a change to the schema as well. In events, AUTOINCREMENT keeps a
 * seq from being used again even after its row is deleted, so a reader's position stays valid.
 * Events name their task, chat and job without foreign keys, and so does a job its root.
 */
export const core: Migration = {
  name: "0001-core",
  // Some rules live only in partial unique indexes, which count a row as long as its WHERE holds.
  // In running_turns an orchestrator job leaves the index when it ends, and the chat can have its
  // next turn; jobs without a chat don't collide, as SQLite treats nulls as different. In
  // fleet_seats, ordinal 2 of a vendor is free again once its holder is retired. In pending_merges
  // a job can ask for a merge again after the last request was decided or cancelled. A new active
  // status must be added to these conditions, or its rows escape the rule.
  up: (db) =>
    db.exec(`
CREATE TABLE counters (last_id INTEGER NOT NULL, last_time INTEGER NOT NULL) STRICT;
INSERT INTO counters VALUES (0, 0);

CREATE TABLE settings (key TEXT PRIMARY KEY, value TEXT NOT NULL, updated_at TEXT NOT NULL) STRICT, WITHOUT ROWID;

CREATE TABLE idempotency (
  scope TEXT NOT NULL, key TEXT NOT NULL, digest TEXT NOT NULL, answer TEXT NOT NULL, created_at TEXT NOT NULL,
  PRIMARY KEY (scope, key)
) STRICT, WITHOUT ROWID;
CREATE INDEX idempotency_by_age ON idempotency (created_at);

CREATE TABLE chats (
  id TEXT PRIMARY KEY,
  title TEXT NOT NULL,
  status TEXT NOT NULL CHECK (status IN ('active', 'archived')),
  workspace_path TEXT NOT NULL,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  archived_at TEXT
) STRICT, WITHOUT ROWID;
CREATE INDEX chats_by_change ON chats (status, updated_at, id);

-- "archived" repeats the chat's state, so that the newest tasks of open chats are found at once.
CREATE TABLE tasks (
  id TEXT PRIMARY KEY,
  chat_id TEXT REFERENCES chats,
  title TEXT NOT NULL,
  status TEXT NOT NULL CHECK (status IN ('open', 'done', 'closed')),
  created_by TEXT NOT NULL,
  workspace_path TEXT,
  archived INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL,
  last_activity_at TEXT NOT NULL
) STRICT, WITHOUT ROWID;
CREATE INDEX tasks_by_activity ON tasks (archived, last_activity_at DESC);
CREATE INDEX tasks_by_chat ON tasks (chat_id, id);
CREATE INDEX tasks_by_maker ON tasks (created_by, status);

CREATE TABLE stream_chunks (
  task_id TEXT NOT NULL REFERENCES tasks,
  seq INTEGER NOT NULL,
  run_id TEXT,
  lane_id TEXT NOT NULL,
  kind TEXT NOT NULL,
  content TEXT NOT NULL,
  detail TEXT,
  at TEXT NOT NULL,
  PRIMARY KEY (task_id, seq)
) STRICT, WITHOUT ROWID;

-- Where the chunks of a run lie in its task's stream.
CREATE TABLE stream_runs (
  run_id TEXT PRIMARY KEY, task_id TEXT NOT NULL REFERENCES tasks, first_seq INTEGER NOT NULL, last_seq INTEGER NOT NULL
) STRICT, WITHOUT ROWID;

CREATE TABLE stream_claims (
  task_id TEXT NOT NULL REFERENCES tasks, claim_key TEXT NOT NULL, seq INTEGER NOT NULL, PRIMARY KEY (task_id, claim_key)
) STRICT, WITHOUT ROWID;

CREATE TABLE events (
  seq INTEGER PRIMARY KEY AUTOINCREMENT,
  id TEXT NOT NULL UNIQUE,
  kind TEXT NOT NULL,
  lane_id TEXT NOT NULL,
  task_id TEXT,
  chat_id TEXT,
  job_id TEXT,
  message TEXT NOT NULL,
  metadata TEXT NOT NULL,
  at TEXT NOT NULL
) STRICT;
CREATE INDEX events_by_kind ON events (kind, seq);
CREATE INDEX events_by_task ON events (task_id, seq);
CREATE INDEX events_by_chat ON events (chat_id, seq);

CREATE TABLE dispatch_jobs (
  id TEXT PRIMARY KEY,
  chat_id TEXT REFERENCES chats,
  task_id TEXT NOT NULL REFERENCES tasks,
  parent_job_id TEXT REFERENCES dispatch_jobs,
  root_job_id TEXT NOT NULL,
  depth INTEGER NOT NULL,
  kind TEXT NOT NULL CHECK (kind IN ('oneshot', 'session', 'loop')),
  capability_mode TEXT,
  role TEXT,
  harness_key TEXT,
  vendor TEXT NOT NULL,
  lane_id TEXT NOT NULL,
  agent_id TEXT,
  model TEXT,
  effort TEXT,
  brief TEXT NOT NULL,
  status TEXT NOT NULL CHECK (status IN ('queued', 'running', 'done', 'failed', 'interrupted')),
  workspace_path TEXT,
  execution_path TEXT,
  pty_session_id TEXT,
  exit_code INTEGER,
  result TEXT,
  failure_class TEXT,
  current_activity TEXT,
  interrupt_requested INTEGER NOT NULL DEFAULT 0,
  control_state TEXT NOT NULL DEFAULT 'active',
  control_generation INTEGER NOT NULL DEFAULT 0,
  dispatched_by TEXT,
  runner_host TEXT,
  max_wall_ms INTEGER,
  vendor_session_id TEXT,
  resume_of_job_id TEXT,
  resumed_by_job_id TEXT,
  resumed_at TEXT,
  cited_handoff_id TEXT,
  terminal_seen_by_parent INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL,
  started_at TEXT,
  launched_at TEXT,
  deadline_at TEXT,
  last_progress_at TEXT,
  ended_at TEXT
) STRICT, WITHOUT ROWID;
CREATE INDEX jobs_by_chat ON dispatch_jobs (chat_id, id);
CREATE INDEX jobs_by_task ON dispatch_jobs (task_id, id);
CREATE INDEX jobs_by_root ON dispatch_jobs (root_job_id, id);
CREATE INDEX jobs_by_parent ON dispatch_jobs (parent_job_id) WHERE parent_job_id IS NOT NULL;
CREATE INDEX active_jobs ON dispatch_jobs (parent_job_id, id) WHERE status IN ('queued', 'running');
CREATE INDEX jobs_by_agent ON dispatch_jobs (agent_id) WHERE status = 'running';
-- One turn a chat.
CREATE UNIQUE INDEX running_turns ON dispatch_jobs (chat_id)
  WHERE parent_job_id IS NULL AND capability_mode = 'orchestrator' AND status IN ('queued', 'running');

CREATE TABLE job_tokens (
  digest TEXT PRIMARY KEY, job_id TEXT NOT NULL REFERENCES dispatch_jobs, created_at TEXT NOT NULL, expires_at TEXT
) STRICT, WITHOUT ROWID;
CREATE INDEX job_tokens_by_job ON job_tokens (job_id);

-- The runner that holds the host's newest lease, and what it last said.
CREATE TABLE runner_hosts (
  host TEXT PRIMARY KEY,
  lease_hash TEXT NOT NULL UNIQUE,
  lease_at TEXT NOT NULL,
  pid INTEGER,
  incarnation TEXT,
  drained INTEGER NOT NULL DEFAULT 0,
  independent INTEGER NOT NULL DEFAULT 0,
  stop_requested INTEGER NOT NULL DEFAULT 0,
  sandboxed INTEGER,
  confinement TEXT,
  last_seen_at TEXT
) STRICT, WITHOUT ROWID;

CREATE TABLE fleet_agents (
  id TEXT PRIMARY KEY, vendor TEXT NOT NULL, ordinal INTEGER NOT NULL, name TEXT NOT NULL, retired_at TEXT
) STRICT, WITHOUT ROWID;
CREATE UNIQUE INDEX fleet_seats ON fleet_agents (vendor, ordinal) WHERE retired_at IS NULL;

CREATE TABLE approvals (
  id TEXT PRIMARY KEY,
  task_id TEXT NOT NULL REFERENCES tasks,
  chat_id TEXT REFERENCES chats,
  job_id TEXT REFERENCES dispatch_jobs,
  kind TEXT NOT NULL CHECK (kind IN ('merge', 'gate', 'command', 'deploy', 'dangerous_action')),
  status TEXT NOT NULL CHECK (status IN ('pending', 'approved', 'rejected')),
  requested_by TEXT NOT NULL,
  reason TEXT NOT NULL,
  gate_action TEXT,
  gate_tag TEXT,
  tool_name TEXT,
  payload_digest TEXT,
  nonce TEXT UNIQUE,
  session_generation INTEGER,
  permission_state TEXT,
  evidence TEXT,
  surface TEXT,
  decision_notes TEXT,
  merge TEXT,
  created_at TEXT NOT NULL,
  expires_at TEXT,
  cancelled_at TEXT,
  decided_at TEXT,
  decided_by TEXT,
  consumed_at TEXT
) STRICT, WITHOUT ROWID;
CREATE INDEX approvals_by_status ON approvals (status, id);
CREATE INDEX approvals_by_job ON approvals (job_id, status);
CREATE INDEX approvals_by_chat ON approvals (chat_id, status);
CREATE INDEX approvals_by_task ON approvals (task_id, id);
CREATE INDEX approvals_by_decision ON approvals (decided_at) WHERE decided_at IS NOT NULL;
CREATE UNIQUE INDEX pending_merges ON approvals (job_id) WHERE kind = 'merge' AND status = 'pending' AND cancelled_at IS NULL;

CREATE TABLE approval_receipts (
  id TEXT PRIMARY KEY,
  approval_id TEXT NOT NULL REFERENCES approvals,
  task_id TEXT NOT NULL REFERENCES tasks,
  job_id TEXT NOT NULL REFERENCES dispatch_jobs,
  payload_digest TEXT NOT NULL,
  expires_at TEXT NOT NULL
) STRICT, WITHOUT ROWID;
CREATE INDEX receipts_by_action ON approval_receipts (job_id, payload_digest);
CREATE INDEX receipts_by_end ON approval_receipts (expires_at);

-- "record" holds what the columns don't say.
CREATE TABLE question_sets (
  id TEXT PRIMARY KEY,
  version INTEGER NOT NULL CHECK (version IN (1, 2)),
  task_id TEXT NOT NULL REFERENCES tasks,
  chat_id TEXT REFERENCES chats,
  job_id TEXT NOT NULL REFERENCES dispatch_jobs,
  audience TEXT NOT NULL CHECK (audience IN ('human', 'superagent')),
  status TEXT NOT NULL CHECK (status IN ('open', 'answered', 'withdrawn')),
  record TEXT NOT NULL,
  asked_at TEXT NOT NULL,
  closed_at TEXT,
  expires_at TEXT
) STRICT, WITHOUT ROWID;
CREATE INDEX questions_by_audience ON question_sets (status, audience, id);
CREATE INDEX questions_by_job ON question_sets (job_id, status);
CREATE INDEX questions_by_chat ON question_sets (chat_id, status);

CREATE TABLE consent_flips (
  id TEXT PRIMARY KEY, enabled INTEGER NOT NULL, actor TEXT NOT NULL, source TEXT NOT NULL, at TEXT NOT NULL
) STRICT, WITHOUT ROWID;
CREATE TABLE standing_consents (
  scope TEXT NOT NULL, granted_by TEXT NOT NULL, vendors TEXT NOT NULL, expires_at TEXT, at TEXT NOT NULL,
  PRIMARY KEY (scope, granted_by)
) STRICT, WITHOUT ROWID;

CREATE TABLE workflow_runs (
  id TEXT PRIMARY KEY,
  chat_id TEXT NOT NULL REFERENCES chats,
  status TEXT NOT NULL CHECK (status IN ('proposed', 'applied', 'running', 'paused', 'done', 'abandoned')),
  request TEXT NOT NULL,
  proposal TEXT NOT NULL,
  proposal_hash TEXT NOT NULL,
  applied_by TEXT,
  created_at TEXT NOT NULL,
  started_at TEXT,
  ended_at TEXT
) STRICT, WITHOUT ROWID;
CREATE INDEX workflows_by_chat ON workflow_runs (chat_id, id);
CREATE INDEX workflows_by_status ON workflow_runs (status, id);

CREATE TABLE loop_runs (
  id TEXT PRIMARY KEY,
  task_id TEXT NOT NULL REFERENCES tasks,
  job_id TEXT NOT NULL UNIQUE REFERENCES dispatch_jobs,
  kind TEXT NOT NULL,
  status TEXT NOT NULL CHECK (status IN ('running', 'passed', 'escalated', 'exhausted', 'aborted')),
  iterations INTEGER NOT NULL,
  config TEXT NOT NULL,
  progress TEXT,
  stop_reason TEXT,
  started_at TEXT NOT NULL,
  ended_at TEXT
) STRICT, WITHOUT ROWID;

CREATE TABLE schedules (
  id TEXT PRIMARY KEY,
  title TEXT NOT NULL,
  objective TEXT NOT NULL,
  workspace_path TEXT NOT NULL,
  vendor TEXT NOT NULL,
  model TEXT,
  effort TEXT,
  rule TEXT NOT NULL,
  status TEXT NOT NULL CHECK (status IN ('active', 'paused')),
  max_wall_ms INTEGER NOT NULL,
  max_descendant_wall_ms INTEGER NOT NULL,
  next_due_at TEXT,
  created_at TEXT NOT NULL
) STRICT, WITHOUT ROWID;
CREATE INDEX schedules_by_due ON schedules (status, next_due_at);

CREATE TABLE schedule_occurrences (
  id TEXT PRIMARY KEY,
  schedule_id TEXT NOT NULL REFERENCES schedules,
  due_at TEXT NOT NULL,
  status TEXT NOT NULL CHECK (status IN ('due', 'claimed', 'running', 'done', 'failed')),
  claim_expires_at TEXT,
  chat_id TEXT REFERENCES chats,
  root_job_id TEXT REFERENCES dispatch_jobs,
  error TEXT,
  updated_at TEXT NOT NULL,
  UNIQUE (schedule_id, due_at)
) STRICT, WITHOUT ROWID;
CREATE INDEX occurrences_by_status ON schedule_occurrences (status, claim_expires_at);
`),
};
