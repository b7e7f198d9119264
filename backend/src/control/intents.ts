/*
 * Stores control requests as intents and follows them to their end. An intent starts as queued or
 * applied. A queued one becomes delivered when the runner fetches it, and is then settled by the
 * runner's acknowledgement, a newer request or the job's end. The job's row holds the control
 * state and a generation that grows with each move, which shows whether an older intent still
 * fits. Once settled, an intent isn't changed again, because each update here asks for an open
 * one.
 */
import { CHAT_LANE } from "@zova/contracts/chat/stream-chunk";
import type {
  AgentControlAck,
  AgentControlIntent,
  AgentControlIntentList,
  AgentControlRequest,
  AgentControlState,
  AgentControlVerb,
} from "@zova/contracts/control/agent-control";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { Principal } from "../http/authenticate.ts";
import { refuse } from "../http/refusal.ts";
import { onJobEnded } from "../jobs/end-job.ts";
import { noteWorkChange } from "../jobs/work-changes.ts";
import type { Store } from "../storage/store.ts";
import { appendChunks } from "../streams/streams.ts";

/** How far a job was steered. The generation grows with each change of the state. */
interface ControlFacts {
  controlState: AgentControlState;
  controlGeneration: number;
}

export function controlFactsOf(store: Store, jobId: string): ControlFacts {
  // The cast means that the job must exist: callers read the fields without a check.
  return store.get<ControlFacts>(
    "SELECT control_state AS controlState, control_generation AS controlGeneration FROM dispatch_jobs WHERE id = ?",
    [jobId],
  ) as ControlFacts;
}

export function moveControlState(store: Store, jobId: string, state: AgentControlState): void {
  // The generation grows even if the state stays the same, as when a reviewed job is reviewed
  // again.
  store.run("UPDATE dispatch_jobs SET control_state = ?, control_generation = control_generation + 1 WHERE id = ?", [
    state,
    jobId,
  ]);
}

type IntentRow = Omit<AgentControlIntent, "payload"> & { payload: string };

/**
 * The names match the contract's fields, so a row needs only its payload parsed. Fields that
 * aren't stored are filled with NULL.
 */
const columns = `id, job_id AS jobId, verb, state, generation, issuer_kind AS issuerKind, issuer_id AS issuerId,
  NULL AS capability, NULL AS capabilityMode, NULL AS capabilityDigest, payload, detail, NULL AS recovery,
  acked_at AS ackedAt, created_at AS createdAt, updated_at AS updatedAt`;

/**
 * Open means not settled yet. Delivered counts too, since the runner has fetched the intent but
 * not said what came of it.
 */
const OPEN = "state IN ('queued', 'delivered')";
const MOST_INTENTS = 200;

export function listIntents(store: Store, jobId: string, openOnly = false): AgentControlIntent[] {
  // Takes the newest and then turns them round, so callers get the oldest first. Of 250 intents,
  // the first 50 are left out and the 51st leads the list.
  const rows = store.all<IntentRow>(
    `SELECT ${columns} FROM control_intents WHERE job_id = ? ${openOnly ? `AND ${OPEN}` : ""}
     ORDER BY id DESC LIMIT ${MOST_INTENTS}`,
    [jobId],
  );
  return rows.map(({ payload, ...row }) => ({ ...row, payload: JSON.parse(payload) })).reverse();
}

interface NewIntent {
  jobId: string;
  request: AgentControlRequest;
  issuer: Principal;
  state: "queued" | "applied";
}

export function recordIntent(store: Store, { jobId, request, issuer, state }: NewIntent): AgentControlIntent {
  const id = store.newId();
  const now = store.now();
  // An agent's intent keeps the id of its job, while the operator's has none.
  store.insert("control_intents", {
    id,
    job_id: jobId,
    verb: request.verb,
    state,
    generation: controlFactsOf(store, jobId).controlGeneration,
    issuer_kind: issuer.kind === "job" ? "agent" : "operator",
    issuer_id: issuer.kind === "job" ? issuer.jobId : null,
    payload: JSON.stringify(request),
    created_at: now,
    updated_at: now,
  });
  noteWorkChange(store);
  return getIntent(store, jobId, id);
}

/** Open requests that a newer one makes pointless. */
export function supersede(store: Store, jobId: string, verbs: readonly AgentControlVerb[]): void {
  settleOpen(store, jobId, verbs, "superseded", "A newer request took its place.");
}

/** For the runner: what is still open. A stop of the agent's present step means nothing once the job was paused or resumed. */
export function deliverIntents(store: Store, jobId: string): AgentControlIntentList {
  const facts = controlFactsOf(store, jobId);
  // Comes before the delivery, so that a stale stop isn't handed out. One recorded at generation 0
  // expires once an acknowledged pause has raised the job to 1.
  const expiredStale = store.run(
    `UPDATE control_intents SET state = 'expired', detail = 'The job went on in another way.', updated_at = @now
     WHERE job_id = @jobId AND ${OPEN} AND verb = 'soft_interrupt' AND generation < @generation`,
    { jobId, generation: facts.controlGeneration, now: store.now() },
  );
  store.run("UPDATE control_intents SET state = 'delivered', updated_at = ? WHERE job_id = ? AND state = 'queued'", [
    store.now(),
    jobId,
  ]);
  // Includes intents delivered earlier, so a runner that asks again gets them until it
  // acknowledges them.
  return { ...facts, expiredStale, intents: listIntents(store, jobId, true) };
}

export function acknowledge(store: Store, jobId: string, intentId: string, ack: AgentControlAck): AgentControlIntent {
  // Refuses an intent that isn't this job's. The update below looks only at the intent's id, so
  // this has to run first.
  const { verb } = getIntent(store, jobId, intentId);
  // Only an open intent is changed, so a repeated acknowledgement does nothing and returns what is
  // stored. Without this, a second one for a pause would raise the generation again.
  const isFirst = store.run(
    `UPDATE control_intents SET state = @state, detail = @detail, acked_at = @now, updated_at = @now
     WHERE id = @intentId AND ${OPEN}`,
    { ...ack, intentId, now: store.now() },
  );
  // The state follows what the runner did, not what was asked: any other acknowledgement leaves
  // the job as it was.
  if (isFirst && ack.state === "applied" && verb === "pause") moveControlState(store, jobId, "paused");
  if (isFirst && ack.state === "applied" && verb === "resume") moveControlState(store, jobId, "active");
  return getIntent(store, jobId, intentId);
}

export function getIntent(store: Store, jobId: string, intentId: string): AgentControlIntent {
  // Searches the job's own list, so an id from another job is not found.
  const intent = listIntents(store, jobId).find(({ id }) => id === intentId);
  return intent ?? refuse(404, "intent.not_found", "This request doesn't exist.");
}

function settleOpen(
  store: Store,
  jobId: string,
  verbs: readonly AgentControlVerb[],
  state: AgentControlIntent["state"],
  detail: string,
): void {
  // The verbs travel as one JSON parameter, so the statement stays the same for any number of
  // them.
  store.run(
    `UPDATE control_intents SET state = @state, detail = @detail, updated_at = @now
     WHERE job_id = @jobId AND ${OPEN} AND verb IN (SELECT value FROM json_each(@verbs))`,
    { jobId, state, detail, verbs: JSON.stringify(verbs), now: store.now() },
  );
}

// Registered when this module loads. The undelivered messages are collected first, because the
// settling below closes them and they would no longer be listed.
onJobEnded(function settleIntents(store: Store, job: DispatchJob): void {
  const lost = listIntents(store, job.id, true).flatMap(({ payload }) => {
    const request = payload as AgentControlRequest;
    return request.verb === "message" ? [`Not delivered, the job had ended: ${request.text}`] : [];
  });
  if (lost.length > 0) {
    const chunks = lost.map((content) => ({ kind: "activity" as const, content, laneId: CHAT_LANE }));
    appendChunks(store, job.taskId, chunks, job.id);
  }
  // The end gives a cancel or a stop what it asked for, so these count as applied. A message,
  // pause or resume can't take effect any more and expires.
  settleOpen(store, job.id, ["cancel", "soft_interrupt"], "applied", "The job ended.");
  settleOpen(store, job.id, ["message", "pause", "resume"], "expired", "The job had ended.");
  // An ended job can't stay paused: review and archive don't accept that state, and resume could
  // no longer reach a runner. A reviewed, archived or retired job keeps its state.
  if (controlFactsOf(store, job.id).controlState === "paused") moveControlState(store, job.id, "active");
});
