import { isDeepStrictEqual } from "node:util";
import {
  type AgentControlAnswer,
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
import { appendChunks, CHAT_LANE } from "../streams/streams.ts";
import { applicableVerbs, type ControlReason, matrixRows, refusalOf } from "./control-rules.ts";
import { controlFactsOf, listIntents, moveControlState, recordIntent, supersede } from "./intents.ts";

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
  requireApplicable(store, job, request, issuer);
  const answer = (
    outcome: "applied" | "queued",
    intent: AgentControlAnswer["intent"],
    result = null as object | null,
  ) => ({
    verb: request.verb,
    outcome,
    intent,
    ...controlFactsOf(store, job.id),
    recovery: null,
    result: result as AgentControlAnswer["result"],
  });
  const record = (state: "applied" | "queued") => recordIntent(store, { jobId: job.id, request, issuer, state });

  switch (request.verb) {
    case "inspect": {
      const { status, currentActivity, lastProgressAt } = job;
      return answer("applied", null, { status, currentActivity, lastProgressAt });
    }
    case "assign":
      assignSeat(store, job, request.agentId);
      return answer("applied", record("applied"));
    case "review":
      moveControlState(store, job.id, "reviewed");
      return answer("applied", record("applied"), { verdict: request.verdict });
    case "archive":
    case "retire":
      moveControlState(store, job.id, request.verb === "archive" ? "archived" : "retired");
      return answer("applied", record("applied"));
    case "message":
      tellStream(store, job, request.text, issuer);
      return answer("queued", record("queued"));
  }

  // Pressed twice, it is still one request.
  const same = listIntents(store, job.id, true).find(({ payload }) => isDeepStrictEqual(payload, request));
  if (same) return answer("queued", same);
  if (request.verb === "pause" || request.verb === "resume") supersede(store, job.id, ["pause", "resume"]);
  const intent = record("queued");
  if (request.verb === "cancel") interruptJob(store, job.id);
  return answer("queued", listIntents(store, job.id).find(({ id }) => id === intent.id) ?? intent);
}

function requireApplicable(store: Store, job: DispatchJob, request: AgentControlRequest, issuer: Principal): void {
  const subject = { status: job.status, controlState: controlFactsOf(store, job.id).controlState };
  const reason = reasonOfIssuer(request, issuer) ?? refusalOf(request.verb, subject);
  if (!reason) return;
  refuse(409, `agent_control.${reason.code}`, reason.detail, {
    recovery: { ...reason, verb: request.verb, alternatives: applicableVerbs(subject) },
  });
}

function reasonOfIssuer(request: AgentControlRequest, issuer: Principal): ControlReason | undefined {
  const { verb } = request;
  if (issuer.kind === "job" && !agentControlVerbsForAuthority("job_control").includes(verb)) {
    return { code: "authority_denied", detail: `Only the operator can ${verb} a job.`, recovery: "Ask the operator." };
  }
  if (verb === "cancel" && request.nativeChildId !== undefined) {
    const detail = "An agent's own helper can't be stopped alone.";
    return { code: "capability_denied", detail, recovery: "Cancel the whole job." };
  }
  return undefined;
}

/** The job waits for this very agent of the fleet. */
function assignSeat(store: Store, job: DispatchJob, agentId: string): void {
  const sql = "SELECT 1 FROM fleet_agents WHERE id = ? AND vendor = ? AND retired_at IS NULL";
  if (!store.get(sql, [agentId, job.vendor]))
    refuse(409, "agent_control.agent_blocked", "The fleet has no such agent.");
  store.run("UPDATE dispatch_jobs SET agent_id = ? WHERE id = ?", [agentId, job.id]);
}

function tellStream(store: Store, job: DispatchJob, text: string, issuer: Principal): void {
  const speaker = issuer.kind === "job" ? "orchestrator" : "you";
  appendChunks(
    store,
    job.taskId,
    [{ kind: "user.message", content: `[${speaker}] ${text}`, laneId: CHAT_LANE }],
    job.id,
  );
}
