import { validateModelForVendor } from "@zova/adapters/vendor-capabilities";
import type { Chat } from "@zova/contracts/chat/chat";
import type { Task } from "@zova/contracts/chat/task";
import { DELEGATION_CHILD_WALL_MAX_MS } from "@zova/contracts/delegation/limits";
import type { DispatchInput } from "@zova/contracts/jobs/dispatch-input";
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import type { VendorId } from "@zova/contracts/vendors/vendor-id";
import { vendorLabel, vendorRoleCeiling } from "@zova/contracts/vendors/vendor-sets";
import { getOpenChat, touchChat } from "../chats/chats.ts";
import { createTask, getTask } from "../chats/tasks.ts";
import { existingFolder, isInFolder } from "../chats/workspace.ts";
import { getFleet } from "../fleet/fleet.ts";
import type { JobPrincipal, Principal } from "../http/authenticate.ts";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import { appendChunks } from "../streams/streams.ts";
import { openBudget, shareForChild } from "./budget.ts";
import { getHarness } from "./harnesses.ts";
import { getJob } from "./jobs.ts";
import { noteWorkChange } from "./work-changes.ts";

/** The lane of what ZOVA itself writes into a chat. */
export const CHAT_LANE = "zova-chat";

const TURN_WALL_MS = 3_600_000;

interface Enqueued {
  id: string;
  taskId: string;
  chatId: string | null;
  vendor: string;
}

/** Everything is checked before the first row is written; the job, its budget and its first line appear together. */
export function enqueueJob(store: Store, input: DispatchInput, principal: Principal): Enqueued {
  const isTurn = input.capabilityMode === "orchestrator";
  requireMayDispatch(principal, input);
  const parent = principal.kind === "job" ? placeOf(store, principal) : undefined;
  const chat = input.chatId === undefined ? undefined : getOpenChat(store, input.chatId);
  requireSuitableAgent(store, input);
  if (input.harnessKey !== undefined) getHarness(input.harnessKey);
  const resumed = input.resumeOfJobId === undefined ? undefined : requireResumable(store, input.resumeOfJobId, chat);
  const maxWallMs = parent
    ? shareForChild(store, parent, input.maxWallMs)
    : (input.maxWallMs ?? (isTurn ? TURN_WALL_MS : DELEGATION_CHILD_WALL_MAX_MS));
  const workspacePath = workspaceOf(store, input, chat, parent);
  const task = isTurn ? requireTurnTask(store, chat) : taskOf(store, input, chat, principal);

  const id = store.newId();
  const now = store.now();
  store.insert("dispatch_jobs", {
    id,
    chat_id: task.chatId,
    task_id: task.id,
    parent_job_id: parent?.jobId ?? null,
    root_job_id: parent?.rootJobId ?? id,
    depth: parent ? parent.depth + 1 : 0,
    kind: input.kind,
    capability_mode: input.capabilityMode ?? null,
    role: input.role ?? (isTurn ? "orchestrator" : null),
    harness_key: input.harnessKey ?? null,
    vendor: input.vendor,
    lane_id: input.vendor,
    model: input.model ?? null,
    effort: input.effort ?? null,
    brief: input.brief,
    status: "queued",
    workspace_path: workspacePath,
    max_wall_ms: maxWallMs,
    dispatched_by: input.dispatchedBy ?? principal.kind,
    resume_of_job_id: resumed ?? null,
    cited_handoff_id: input.citedHandoffId ?? null,
    input: JSON.stringify({ loop: input.loop }),
    created_at: now,
  });
  if (!parent) {
    openBudget(store, id, input.maxDescendantWallMs);
    if (chat) touchChat(store, chat.id);
  }
  if (resumed) {
    store.run("UPDATE dispatch_jobs SET resumed_at = ?, resumed_by_job_id = ? WHERE id = ?", [now, id, resumed]);
  }
  if (input.opening) appendChunks(store, task.id, [{ ...input.opening, laneId: CHAT_LANE }], id);
  noteWorkChange(store);
  return { id, taskId: task.id, chatId: task.chatId, vendor: input.vendor };
}

/** The operator starts what he likes, an agent its own helpers, a runner the turn that goes on with a chat. */
function requireMayDispatch(principal: Principal, { capabilityMode, opening, maxDescendantWallMs }: DispatchInput): void {
  const isTurn = capabilityMode === "orchestrator";
  if (principal.kind === "operator") return;
  if (principal.kind === "install" && principal.host !== null && isTurn) return;
  const delegates = principal.kind === "job" && ["orchestrator", "attached-coordinator", "delegate"].includes(principal.mode ?? "");
  if (!delegates || isTurn || opening || maxDescendantWallMs !== undefined) {
    refuse(403, "dispatch.posture_denied", "This agent may not start such a job.");
  }
}

interface Place {
  jobId: string;
  rootJobId: string;
  depth: number;
  workspacePath: string | null;
}

function placeOf(store: Store, { jobId, rootJobId, workspacePath }: JobPrincipal): Place {
  return { jobId, rootJobId, workspacePath, depth: getJob(store, jobId).delegationDepth };
}

function requireSuitableAgent(store: Store, { vendor, capabilityMode, role, model }: DispatchInput): void {
  const { authority } = VENDOR_REGISTRY[vendor];
  const label = vendorLabel(vendor);
  if (VENDOR_REGISTRY[vendor].visibility === "dev-test" && process.env.ZOVA_FAKE_VENDOR !== "1") {
    refuse(400, "vendor.unknown", "This agent exists only for tests.");
  }
  if (capabilityMode === "orchestrator" ? !authority.coordinatorSeat : !authority.dispatchable) {
    refuse(409, "role.ceiling", `${label} can't do this job: choose another agent.`);
  }
  if (role !== undefined && !vendorRoleCeiling(vendor).includes(role)) {
    refuse(409, "role.ceiling", `${label} can't be ${role}: choose another agent for this role.`);
  }
  const checked = model === undefined ? undefined : validateModelForVendor(vendor, model, role && { role });
  if (checked?.ok === false) refuse(400, "model.invalid", `${checked.reason}.`);
  if (needsSeat(vendor, capabilityMode ?? null) && !getFleet(store).counts[vendor]) {
    refuse(409, "fleet.no_seat", `The fleet has no ${label}: add one under Crew.`);
  }
}

/** Orchestrators sit in the chat itself. */
export function needsSeat(vendor: VendorId, capabilityMode: string | null): boolean {
  return VENDOR_REGISTRY[vendor].authority.fleetSizeable && capabilityMode !== "orchestrator";
}

function requireResumable(store: Store, jobId: string, chat: Chat | undefined): string {
  const job = getJob(store, jobId);
  if (job.chatId !== (chat?.id ?? null)) refuse(403, "partition.mismatch", "That job belongs to another chat.");
  if (job.endedAt === null) refuse(409, "job.live", "That job still runs.");
  if (job.resumedAt !== null) refuse(409, "job.resumed", "That job was already resumed.");
  return jobId;
}

function workspaceOf(store: Store, input: DispatchInput, chat: Chat | undefined, parent: Place | undefined): string | null {
  const root = parent?.workspacePath ?? chat?.workspacePath ?? null;
  if (input.workspacePath === undefined) {
    const task = input.taskId === undefined ? undefined : getTask(store, input.taskId);
    return task ? (taskWorkspace(store, task) ?? root) : root;
  }
  const folder = existingFolder(input.workspacePath);
  if (parent && (root === null || !isInFolder(folder, root))) {
    refuse(403, "partition.mismatch", "Agents can only work in the folder of their chat.");
  }
  return folder;
}
