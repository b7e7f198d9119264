/*
 * Turns a wish for more seats or a bigger budget into a gate: a question to the operator that
 * carries the wanted action with it. Both requests check their input first, so a wish that can't
 * be granted never becomes a question. Then they file it under the calling job through fileGate,
 * and nothing here carries the action out.
 */
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import { type GateTag, writeGateTag } from "@zova/contracts/gates/gate-tag";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { getFleet } from "../fleet/fleet.ts";
import type { Call } from "../http/call.ts";
import { refuse } from "../http/refusal.ts";
import { callingJob } from "../jobs/calling-job.ts";
import { getJob } from "../jobs/jobs.ts";
import type { Store } from "../storage/store.ts";
import { listOpen } from "./approvals.ts";
import { fileApproval } from "./file-approval.ts";
import { type FleetChange, wouldLower } from "./gate-actions.ts";

interface Gate {
  job: DispatchJob;
  gate: Exclude<GateTag, { action: "other" }>;
  reason: string;
  evidence?: Record<string, unknown>;
}

/** Holds an action back until the operator approves it. Asked again, it is still one question. */
export function fileGate(store: Store, { job, gate, reason, evidence }: Gate): ApprovalRecord {
  // The written tag is the identity of the question. A repeat gets the earlier record back, and
  // its own reason and evidence are dropped.
  const same = listOpen(store, "gate", job.id).find(({ gateTag }) => gateTag === writeGateTag(gate));
  return same ?? fileApproval(store, { kind: "gate", job, reason, evidence, gate });
}

export function requestFleet({ store, input, principal }: Call<"requestFleet">): ApprovalRecord {
  const { counts } = getFleet(store);
  const wanted = Object.entries(input.counts);
  // Compared with undefined, so that a known agent with 0 seats still passes.
  const unknown = wanted.find(([vendor]) => counts[vendor] === undefined);
  if (unknown) refuse(400, "fleet.unknown_vendor", `${unknown[0]} is no agent that can have a seat.`);
  // The gate holds just the counts asked for, the evidence the whole fleet: with codex 1 and
  // claude-code 2, asking for codex 3 shows codex 3 and claude-code 2 afterwards.
  const evidence: FleetChange = { before: counts, after: { ...counts, ...input.counts } };
  const gate = { action: "set_fleet", counts: new Map(wanted) } as const;
  return fileGate(store, { job: callingJob(store, principal), gate, reason: input.reason, evidence: { ...evidence } });
}

export function requestBudget({ store, input, principal }: Call<"requestBudget">): ApprovalRecord {
  const { maxTotalDescendants: descendants, maxChildren: children } = input;
  // The budget belongs to the root job, whichever job of the tree was named. Limits that weren't
  // given stay out of the gate, and so out of its tag.
  const gate = {
    action: "raise_budget",
    jobId: getJob(store, input.jobId).rootJobId,
    poolMs: input.maxDescendantWallMs,
    ...(descendants !== undefined && { descendants }),
    ...(children !== undefined && { children }),
  } as const;
  if (wouldLower(store, gate)) refuse(409, "budget.lower", "A budget can be raised, but not lowered.");
  return fileGate(store, { job: callingJob(store, principal), gate, reason: input.reason });
}
