/*
 * Carries out a control request on a job. controlJob checks that the verb applies, then either
 * does the work in the store at once or leaves an intent open for the job's runner, and answers
 * with the outcome and the job's control facts. Apart from inspect, each request that passes ends
 * up as an intent, a new one or an equal one still open. Callers get the job from
 * requireControllable first, since controlJob itself doesn't look at the job's capability mode.
 */
import { isDeepStrictEqual } from "node:util";
import { CHAT_LANE } from "@zova/contracts/chat/stream-chunk";
import {
  type AgentControlAnswer,
  type AgentControlIntent,
  type AgentControlInventory,
  type AgentControlRequest,
  agentControlVerbsForAuthority,
} from "@zova/contracts/control/agent-control";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { isCoordinatorCapabilityMode } from "@zova/contracts/tools/tiers";
import type { Principal } from "../http/authenticate.ts";
import { refuse } from "../http/refusal.ts";
import { interruptJob } from "../jobs/interrupt-job.ts";
import { getJob } from "../jobs/jobs.ts";
import type { Store } from "../storage/store.ts";
import { appendChunks } from "../streams/streams.ts";
import { applicableVerbs, type ControlReason, matrixRows, reasonAgainst } from "./control-rules.ts";
import { controlFactsOf, getIntent, listIntents, moveControlState, recordIntent, supersede } from "./intents.ts";

/** The job, if the sender may act on it: an orchestrator acts on the workers of its chat, never on itself. */
export function requireControllable(store: Store, jobId: string, principal: Principal): DispatchJob {
  const job = getJob(store, jobId);
  if (principal.kind === "job" && isCoordinatorCapabilityMode(job.capabilityMode)) {
    refuse(403, "agent_control.authority_denied", "Only the operator can act on an orchestrator.");
  }
  return job;
}

export function inventoryOf(store: Store, jobId: string): AgentControlInventory {
  const { status, agentId, vendor } = getJob(store, jobId);
  const facts = controlFactsOf(store, jobId);
  // The matrix is the same for each job, while the applicable verbs depend on this job's status
  // and control state.
  return {
    jobId,
    status,
    ...facts,
    assignedAgentId: agentId,
    reassignedFromAgentId: null,
    transport: { vendorId: vendor, acpLane: false },
    matrix: matrixRows(),
    applicable: applicableVerbs({ status, controlState: facts.controlState }),
    intents: listIntents(store, jobId),
  };
}

export function controlJob(
  store: Store,
  job: DispatchJob,
  request: AgentControlRequest,
  issuer: Principal,
): AgentControlAnswer {
  // This must come first: it throws on a refusal, before anything is stored or sent to the stream.
  requireApplicable(store, job, request, issuer);
  const { verb } = request;
  const result = verb === "inspect" ? summaryOf(job) : verb === "review" ? { verdict: request.verdict } : null;
  const intent = verb === "inspect" ? null : carryOut(store, job, request, issuer);
  // A retire is applied at once and a pause is queued until the runner acknowledges it. Inspect
  // has no intent and counts as applied.
  const outcome = !intent || intent.state === "applied" ? "applied" : "queued";
  // The facts are read again after the work, so a retire answers with the new state and the raised
  // generation.
  return { verb, outcome, intent, ...controlFactsOf(store, job.id), recovery: null, result };
}

function summaryOf({ status, currentActivity, lastProgressAt }: DispatchJob) {
  return { status, currentActivity, lastProgressAt };
}

/** What the brain can do itself is done at once; the rest waits for the job's runner. */
function carryOut(store: Store, job: DispatchJob, request: AgentControlRequest, issuer: Principal): AgentControlIntent {
  // The intent takes the generation the job has at this moment. Where the state is moved first, it
  // carries the raised one: a job at generation 0 that is retired gets an intent with generation
  // 1.
  const record = (state: "applied" | "queued") => recordIntent(store, { jobId: job.id, request, issuer, state });
  switch (request.verb) {
    case "assign":
      // A refusal in assignSeat throws, so no intent says "applied" for an agent that wasn't
      // assigned.
      assignSeat(store, job, request.agentId);
      return record("applied");
    case "review":
    case "archive":
    case "retire":
      moveControlState(store, job.id, stateAfter[request.verb]);
      return record("applied");
    case "message":
      // The words appear in the chat at once, while the intent waits for the runner. Messages
      // return before the search for an equal request below, so the same text sent twice is
      // delivered twice.
      tellStream(store, job, request.text, issuer);
      return record("queued");
  }
  // Pressed twice, it is still one request.
  const same = listIntents(store, job.id, true).find(({ payload }) => isDeepStrictEqual(payload, request));
  if (same) return same;
  // A pause and a resume cancel each other out, so only the newest stays open. An equal open
  // request has already returned above, and an open cancel isn't touched.
  if (request.verb === "pause" || request.verb === "resume") supersede(store, job.id, ["pause", "resume"]);
  const { id } = record("queued");
  // The intent has to exist before the interrupt, because a job's end settles only the intents
  // that are open by then.
  if (request.verb === "cancel") interruptJob(store, job.id);
  // Read again, since the interrupt may have ended the job and so turned the cancel from queued to
  // applied, which decides the outcome in the answer.
  return getIntent(store, job.id, id);
}

const stateAfter = { review: "reviewed", archive: "archived", retire: "retired" } as const;

function requireApplicable(store: Store, job: DispatchJob, request: AgentControlRequest, issuer: Principal): void {
  const subject = { status: job.status, controlState: controlFactsOf(store, job.id).controlState };
  // The issuer's reason goes first: an agent that may not use a verb hears that, even if the job's
  // status would rule it out too.
  const reason = reasonOfIssuer(request, issuer) ?? reasonAgainst(request.verb, subject);
  if (!reason) return;
  // The recovery names the verb that failed and those that would apply to the job as it stands.
  refuse(409, `agent_control.${reason.code}`, reason.detail, {
    recovery: { ...reason, verb: request.verb, alternatives: applicableVerbs(subject) },
  });
}

function reasonOfIssuer(request: AgentControlRequest, issuer: Principal): ControlReason | undefined {
  const { verb } = request;
  if (issuer.kind === "job" && !agentControlVerbsForAuthority("job_control").includes(verb)) {
    return { code: "authority_denied", detail: `Only the operator can ${verb} a job.`, recovery: "Ask the operator." };
  }
  // This holds for the operator too: only a cancel without a child id gets through, and it stops
  // the whole job.
  if (verb === "cancel" && request.nativeChildId !== undefined) {
    const detail = "An agent's own helper can't be stopped alone.";
    return { code: "capability_denied", detail, recovery: "Cancel the whole job." };
  }
  return undefined;
}

/** The job waits for this very agent of the fleet. */
function assignSeat(store: Store, job: DispatchJob, agentId: string): void {
  // The agent must be of the job's own vendor and not retired from the fleet.
  const sql = "SELECT 1 FROM fleet_agents WHERE id = ? AND vendor = ? AND retired_at IS NULL";
  if (!store.get(sql, [agentId, job.vendor])) {
    refuse(409, "agent_control.agent_blocked", "The fleet has no such agent.");
  }
  store.run("UPDATE dispatch_jobs SET agent_id = ? WHERE id = ?", [agentId, job.id]);
}

function tellStream(store: Store, job: DispatchJob, text: string, issuer: Principal): void {
  // The prefix tells readers of the chat who spoke: the operator's "use pnpm" becomes "[you] use
  // pnpm".
  const content = `[${issuer.kind === "job" ? "orchestrator" : "you"}] ${text}`;
  appendChunks(store, job.taskId, [{ kind: "user.message", content, laneId: CHAT_LANE }], job.id);
}
