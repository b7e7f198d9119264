/*
 * Brings loops, workflows, dispatch jobs and schedules into one common shape, so that a single
 * list can show them and offer pause or resume. Each source has its own mapper, which decides what
 * counts as active and as pausable there; the builder then joins, sorts and splits the results.
 * Nothing is fetched or changed here. A loop and the job it runs on are separate records, so both
 * can appear.
 */
import { compareCodeUnits } from "@zova/contracts/base/canonical-json";
import { goalOf } from "@zova/contracts/jobs/goal-of";
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { buildObjectiveLoopStatus, findLoopDispatchJob } from "../../shared/objective-loop.ts";
import { isActiveJob } from "../jobs/job-status.ts";

/** Something that ZOVA does on its own, until it ends or the operator stops it. */
export interface AutonomyCommitment {
  kind: "loop" | "workflow" | "dispatch" | "schedule";
  /** Of the record behind it. */
  id: string;
  title: string;
  status: string;
  /** What it works at. */
  goal?: string;
  active: boolean;
  /**
   * Narrower than `active`: a proposed workflow, for one, is active but cannot be paused.
   */
  pausable: boolean;
  /** The job from which a stopped loop goes on. */
  resumeFromJobId: string | null;
  startedAt: string;
}

type Sources = Pick<DesktopState, "loopRuns" | "workflowRuns" | "dispatchJobs" | "schedules">;

/**
 * In characters, for the part of a workflow's request that goes into its title.
 */
const REQUEST_LENGTH = 80;

/** The active ones in the order of their start, then the ended ones, the latest first. */
export function buildAutonomyCommitments(sources: Sources): {
  active: AutonomyCommitment[];
  ended: AutonomyCommitment[];
} {
  // Start times are compared as text, which gives the order of time as long as they share one ISO
  // format in UTC. Equal starts fall back to the id, so the order does not depend on which source
  // came first.
  const all = [...loops(sources), ...workflows(sources), ...dispatches(sources), ...schedules(sources)].sort(
    (a, b) => compareCodeUnits(a.startedAt, b.startedAt) || compareCodeUnits(a.id, b.id),
  );
  // `filter` makes a new array, so the reversal turns round the ended ones alone and leaves `all`
  // as it was.
  return { active: all.filter((one) => one.active), ended: all.filter((one) => !one.active).reverse() };
}

function loops({ loopRuns, dispatchJobs }: Sources): AutonomyCommitment[] {
  return loopRuns.map((loop) => {
    // The job is looked up because the headline and the choice to stop or resume follow from loop
    // and job together, whereas `active` rests on the loop's own status.
    const job = findLoopDispatchJob(dispatchJobs, loop.taskId, loop.dispatchJobId);
    const { headline, canStop, canResume, resumeFromJobId } = buildObjectiveLoopStatus(loop, job);
    return {
      kind: "loop",
      id: loop.id,
      title: `Loop · ${loop.kind}`,
      status: headline,
      active: loop.status === "running",
      pausable: canStop,
      resumeFromJobId: canResume ? resumeFromJobId : null,
      startedAt: loop.startedAt,
    };
  });
}

function workflows({ workflowRuns }: Sources): AutonomyCommitment[] {
  // An empty request gives way to the id, so the title is never left bare. A run that has not
  // started is placed by its creation time.
  return workflowRuns.map(({ id, request, status, startedAt, createdAt }) => ({
    kind: "workflow",
    id,
    title: `Workflow · ${request.slice(0, REQUEST_LENGTH) || id}`,
    status,
    active: ["running", "applied", "proposed"].includes(status),
    pausable: status === "running" || status === "applied",
    resumeFromJobId: null,
    startedAt: startedAt ?? createdAt,
  }));
}

function dispatches({ dispatchJobs }: Sources): AutonomyCommitment[] {
  // Empty parts, such as a missing role, are dropped before joining, which avoids a dangling
  // separator in the title. A job still waiting to start is sorted by when it was created.
  return dispatchJobs.map((job) => ({
    kind: "dispatch",
    id: job.id,
    title: ["Dispatch", vendorLabel(job.vendor), job.role].filter(Boolean).join(" · "),
    status: job.status,
    goal: goalOf(job.brief),
    active: isActiveJob(job),
    pausable: job.status === "running",
    resumeFromJobId: null,
    startedAt: job.startedAt ?? job.createdAt,
  }));
}

function schedules({ schedules }: Sources): AutonomyCommitment[] {
  return schedules.map(({ id, title, status, lastStatus, createdAt }) => {
    // For schedules, active and pausable are the same thing. The outcome of the last run is added
    // to the status only once the schedule is no longer active.
    const active = status === "active";
    return {
      kind: "schedule",
      id,
      title: `Schedule · ${title}`,
      status: !active && lastStatus ? `${status} · last ${lastStatus}` : status,
      active,
      pausable: active,
      resumeFromJobId: null,
      startedAt: createdAt,
    };
  });
}
