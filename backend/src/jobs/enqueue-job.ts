/*
 * Turns a dispatch request into a queued row in dispatch_jobs, together with what hangs on it:
 * task, budget, loop, resume mark and opening line. Permission comes first, then the task is found
 * or made, then vendor, harness and resume are checked, and only then is the job inserted.
 * enqueueJob opens no transaction of its own, so its caller has to supply one; otherwise a refusal
 * after the task was made would leave that task behind.
 */
import { CHAT_LANE } from "@zova/contracts/chat/stream-chunk";
import type { Task } from "@zova/contracts/chat/task";
import { DELEGATION_CHILD_WALL_MAX_MS } from "@zova/contracts/delegation/limits";
import type { DispatchInput } from "@zova/contracts/jobs/dispatch-input";
import { goalOf } from "@zova/contracts/jobs/goal-of";
import { getOpenChat, touchChat } from "../chats/chats.ts";
import { existingFolder } from "../chats/existing-folder.ts";
import type { Principal } from "../http/authenticate.ts";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import { appendChunks } from "../streams/streams.ts";
import { createTask, getTask, workspaceOfTask } from "../tasks/tasks.ts";
import { openBudget, shareForChild } from "./budget.ts";
import { requireMayDispatch, requireSuitableVendor } from "./dispatch-rules.ts";
import { getHarness } from "./harnesses.ts";
import { getJob } from "./jobs.ts";
import { loopConfigOf, openLoop } from "./loop-runs.ts";
import { noteWorkChange } from "./work-changes.ts";

/**
 * One hour in milliseconds. It applies to a turn without a parent that names no maxWallMs.
 */
const TURN_WALL_MS = 3_600_000;

/** All or nothing: the job, its budget and its first line in the stream appear together. */
export function enqueueJob(store: Store, input: DispatchInput, principal: Principal) {
  requireMayDispatch(principal, input);
  const isTurn = input.capabilityMode === "orchestrator";
  const task = isTurn ? turnTask(store, input.chatId) : workerTask(store, input, principal);
  requireSuitableVendor(store, input);
  // Called only for its refusal: an unknown key stops the request here, and the config itself
  // isn't needed.
  if (input.harnessKey !== undefined) getHarness(input.harnessKey);
  if (input.resumeOfJobId !== undefined) requireResumable(store, input.resumeOfJobId, task);

  // Only an agent's request has a parent. The job then joins the parent's tree: a child of a root
  // at depth 0 gets depth 1 and the same root id, while a job without a parent is its own root.
  const parent = principal.kind === "job" ? getJob(store, principal.jobId) : undefined;
  const usualWallMs = isTurn ? TURN_WALL_MS : DELEGATION_CHILD_WALL_MAX_MS;
  const id = store.newId();
  store.insert("dispatch_jobs", {
    id,
    chat_id: task.chatId,
    task_id: task.id,
    parent_job_id: parent?.id ?? null,
    root_job_id: parent?.rootJobId ?? id,
    depth: parent ? parent.delegationDepth + 1 : 0,
    kind: input.kind,
    capability_mode: input.capabilityMode ?? null,
    role: input.role ?? null,
    harness_key: input.harnessKey ?? null,
    vendor: input.vendor,
    lane_id: input.vendor,
    model: input.model ?? null,
    effort: input.effort ?? null,
    brief: input.brief,
    status: "queued",
    workspace_path: input.workspacePath ? existingFolder(input.workspacePath) : workspaceOfTask(store, task.id),
    max_wall_ms: parent ? shareForChild(store, parent, input.maxWallMs) : (input.maxWallMs ?? usualWallMs),
    dispatched_by: input.dispatchedBy ?? principal.kind,
    resume_of_job_id: input.resumeOfJobId ?? null,
    cited_handoff_id: input.citedHandoffId ?? null,
    created_at: store.now(),
  });
  // Only a root opens a budget. A child's time was set through shareForChild above.
  if (!parent) openBudget(store, id, input.maxDescendantWallMs);
  if (!parent && task.chatId !== null) touchChat(store, task.chatId);
  if (input.kind === "loop") {
    // A resumed loop takes over the earlier config, and fields in the new request win: 5 tries
    // before and 2 now gives 2. Spreading null adds nothing, so a fresh loop has just its own
    // fields.
    const earlier = input.resumeOfJobId === undefined ? null : loopConfigOf(store, input.resumeOfJobId);
    openLoop(store, { jobId: id, taskId: task.id, config: { ...earlier, ...input.loop } });
  }
  // Needs the new job's id, and runs in the same call as the insert so that a job can't be resumed
  // twice.
  if (input.resumeOfJobId !== undefined) markResumed(store, input.resumeOfJobId, id);
  if (input.opening) appendChunks(store, task.id, [{ ...input.opening, laneId: CHAT_LANE }], id);
  noteWorkChange(store);
  return { id, taskId: task.id, chatId: task.chatId, vendor: input.vendor };
}

/** The orchestrator speaks in the chat's own stream, one turn after the other. */
function turnTask(store: Store, chatId: string | undefined): Task {
  if (chatId === undefined) refuse(400, "request.invalid", "The orchestrator works in a chat: name one.");
  // Looks at queued turns as well as running ones, so a second turn can't line up behind the
  // first. getOpenChat runs before the query and can refuse the chat.
  const turn = store.get(
    `SELECT 1 FROM dispatch_jobs WHERE chat_id = ? AND parent_job_id IS NULL AND capability_mode = 'orchestrator'
       AND status IN ('queued', 'running')`,
    [getOpenChat(store, chatId).id],
  );
  if (turn) refuse(409, "turn.running", "ZOVA runs one turn at a time.");
  // The chat's id is also the id of its own task.
  return getTask(store, chatId);
}

/** Never the chat's own task: what a worker says would be read as the orchestrator's answer. */
function workerTask(store: Store, input: DispatchInput, principal: Principal): Task {
  const { taskId, brief, workspacePath } = input;
  const named = taskId === undefined ? undefined : getTask(store, taskId);
  // The chat named in the request comes before the chat of the named task. If the two differ, the
  // next checks refuse the request.
  const chatId = input.chatId ?? named?.chatId ?? undefined;
  if (chatId !== undefined) getOpenChat(store, chatId);
  if (named && named.chatId !== (chatId ?? null)) refuse(409, "task.foreign", "This task belongs to another chat.");
  // If the named task is the chat's own, its id equals chatId, and a new task is made instead.
  if (named && named.id !== chatId) return named;
  const createdBy = principal.kind === "job" ? "agent" : "operator";
  return createTask(store, { title: goalOf(brief) || "Agent's task", chatId, workspacePath, createdBy });
}

function requireResumable(store: Store, jobId: string, task: Task): void {
  const job = getJob(store, jobId);
  if (job.chatId !== task.chatId) refuse(409, "job.foreign", "That job belongs to another chat.");
  if (job.endedAt === null) refuse(409, "job.live", "That job still runs.");
  // Comes after the check for a live job, so a job has to have ended before its resume mark
  // matters.
  if (job.resumedAt !== null) refuse(409, "job.resumed", "That job was resumed before.");
}

function markResumed(store: Store, jobId: string, byJobId: string): void {
  store.run("UPDATE dispatch_jobs SET resumed_at = ?, resumed_by_job_id = ? WHERE id = ?", [
    store.now(),
    byJobId,
    jobId,
  ]);
}
