/*
 * Keeps a record of helpers that an agent's own tool started, one row for each helper of a job.
 * Reports pass through noteNativeChildren, which refuses each helper and notes whether the fact
 * changed a row. A row is ended either by a terminal fact or by the end of the parent job,
 * whichever comes first. listNativeChildren reads the rows back and fills in the fields that are
 * the same for all of them.
 */
import { canonicalJson } from "@zova/contracts/base/canonical-json";
import type {
  GovernedDescendants,
  NativeChildObservation,
  NativeChildReportAnswer,
  NativeDescendant,
} from "@zova/contracts/delegation/native-child";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { digestOf } from "../digest-of.ts";
import { onJobEnded } from "../jobs/end-job.ts";
import type { Store } from "../storage/store.ts";

// An agent's own tool may start helpers that ZOVA neither chose nor bounds. None gets a right or time of its own:
// no vendor has proven that it would keep them within one. They are written down, so that people see them.

const MOST_SHOWN = 200;
const refusalReason = "vendor_adoption_unproven";

/**
 * The decision is the same for each fact; only advanced depends on what is already stored. Facts
 * are noted in the order given, so a start and an end of the same helper in one report both count
 * as news.
 */
export function noteNativeChildren(
  store: Store,
  job: DispatchJob,
  facts: readonly NativeChildObservation[],
): NativeChildReportAnswer {
  const decisions = facts.map((fact) => ({
    nativeChildId: fact.nativeChildId,
    state: "refused" as const,
    advanced: noteFact(store, job, fact),
    refusalReason: refusalReason as typeof refusalReason,
    grantDigest: null,
  }));
  return { jobId: job.id, nativeDescendantsIssued: 0, decisions };
}

/** Answers whether it was news. */
function noteFact(store: Store, job: DispatchJob, fact: NativeChildObservation): boolean {
  const now = store.now();
  // The values go by position, so their order must follow the table's columns; the two NULLs are
  // the end and its reason. When the row is already there, the insert is ignored and the digest
  // and time of the first observation stay.
  const isNew = store.run("INSERT OR IGNORE INTO native_children VALUES (?, ?, ?, ?, ?, ?, ?, NULL, NULL, ?, ?)", [
    store.newId(),
    job.id,
    fact.nativeChildId,
    fact.vendorId,
    fact.toolName ?? null,
    digestOf(canonicalJson(fact)),
    fact.observedAt,
    now,
    now,
  ]);
  // Runs after the insert, so that a helper first seen by its terminal fact is stored and ended in
  // the same call.
  const ended =
    fact.terminal &&
    endChildren(store, "vendor_terminal", "parent_job_id = ? AND native_child_id = ?", [job.id, fact.nativeChildId]);
  return Boolean(isNew || ended);
}

/**
 * The text of which becomes part of the SQL, so callers pass fixed conditions and give the data in
 * values, in the order of the placeholders. Rows that have an end are left alone: the first reason
 * stays, and a repeated end counts 0.
 */
function endChildren(store: Store, reason: string, which: string, values: string[]): number {
  const now = store.now();
  return store.run(
    `UPDATE native_children SET ended_at = ?, ended_reason = ?, updated_at = ? WHERE ${which} AND ended_at IS NULL`,
    [now, reason, now, ...values],
  );
}

type ChildRow = Pick<
  NativeDescendant,
  | "id"
  | "parentJobId"
  | "nativeChildId"
  | "vendorId"
  | "toolName"
  | "observationDigest"
  | "observedAt"
  | "endedAt"
  | "endedReason"
  | "createdAt"
  | "updatedAt"
>;

export function listNativeChildren(store: Store, job: DispatchJob): GovernedDescendants {
  // Reads all rows of the job, not just those shown, because the summary counts them all. With 250
  // rows, refused is 250, descendants has 200 and truncated is true.
  const rows = store.all<ChildRow>(
    `SELECT id, parent_job_id AS parentJobId, native_child_id AS nativeChildId, vendor AS vendorId, tool_name AS toolName,
            observation_digest AS observationDigest, observed_at AS observedAt, ended_at AS endedAt,
            ended_reason AS endedReason, created_at AS createdAt, updated_at AS updatedAt
     FROM native_children WHERE parent_job_id = ? ORDER BY id`,
    [job.id],
  );
  return {
    jobId: job.id,
    rootJobId: job.rootJobId,
    nativeDescendantsIssued: 0,
    enforcement: "parent_turn_cancel",
    enforcementDetail: "They end with the job that started them.",
    adoptionProven: false,
    summary: { observed: 0, adopted: 0, refused: rows.length, cancelled: 0, terminal: 0, reservedMs: 0, consumedMs: 0 },
    descendants: rows.slice(0, MOST_SHOWN).map((row) => descendantOf(row, job)),
    truncated: rows.length > MOST_SHOWN,
  };
}

/**
 * Adds what the table doesn't hold: the root comes from the parent job, and the depth is one more
 * than the parent's, so a helper of a job at depth 1 is at depth 2.
 */
function descendantOf(row: ChildRow, { rootJobId, delegationDepth }: DispatchJob): NativeDescendant {
  return {
    ...row,
    rootJobId,
    state: "refused",
    depth: delegationDepth + 1,
    grant: null,
    grantDigest: null,
    reservedMs: 0,
    consumedMs: 0,
    refusalReason,
    refusalDetail: "Its vendor hasn't shown that it keeps such a helper within limits.",
    enforcement: "parent_turn_cancel",
    enforcementDetail: null,
    controlIntentId: null,
    adoptedAt: null,
    cancelledAt: null,
  };
}

// Registered when this module is loaded. It closes the rows whose helpers never reported an end
// themselves.
onJobEnded((store, { id }) => {
  endChildren(store, "parent_terminal", "parent_job_id = ?", [id]);
});
