import { IsoTime } from "@zova/contracts/base/iso-time";
import { StreamChunk, ToolCallDetail } from "@zova/contracts/chat/stream-chunk";
import { AgentControlAck, AgentControlIntent, AgentControlIntentList } from "@zova/contracts/control/agent-control";
import { ControlWaitQuery, ControlWaitResult } from "@zova/contracts/control/wait";
import { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { JobAssignment } from "@zova/contracts/jobs/job-assignment";
import { ConsoleFrame } from "@zova/contracts/jobs/job-console";
import { JobProgress, JobReport } from "@zova/contracts/jobs/job-report";
import { VendorId } from "@zova/contracts/vendors/vendor-id";
import { LoopIteration } from "@zova/contracts/workflow/loop";
import { LoopRun } from "@zova/contracts/workflow/loop-run";
import { z } from "zod";
import { Done } from "./forms.ts";
import { operation } from "./operation.ts";

const jobId = z.string();
const batchLimit = 8 * 1024 * 1024;

/** What a chunk may say in a runner's name: the operator's lines and the gates are written by the brain alone. */
const RunnerChunk = z.strictObject({
  kind: StreamChunk.shape.kind.exclude(["user.message", "gate"]),
  /** White space alone would be lost to every reader: carry it into the next chunk. */
  content: z.string().refine((content) => content.trim() !== "", "A chunk can't be blank."),
  laneId: z.string().min(1).max(200),
  detail: ToolCallDetail.optional(),
});

/** How a runner that holds the lease of its host gets jobs and reports them. */
export const runnerJobOperations = {
  /**
   * The oldest queued job that this runner can run, or null. `running` names every job that the runner has in hand:
   * one that it got but doesn't know of, because the answer was lost, is handed out again.
   */
  claimDispatchJob: operation({
    method: "POST",
    path: "/api/runner/claims",
    access: "agent",
    needs: "lease",
    args: [],
    pick: "assignment",
    input: z.strictObject({ vendors: z.array(VendorId), running: z.array(jobId).max(64) }),
    answer: z.strictObject({ assignment: JobAssignment.nullable() }),
  }),
  /** Waits until something about these jobs or the queue is new to the holder of the cursor. */
  waitForControl: operation({
    method: "GET",
    path: "/api/runner/wait",
    access: "agent",
    needs: "lease",
    args: [],
    input: z.strictObject(ControlWaitQuery.shape),
    answer: ControlWaitResult,
  }),
  /** `batch` counts the calls for one job from 1; a repeated one is taken once. */
  appendStreamChunks: operation({
    method: "POST",
    path: "/api/dispatch/:jobId/chunks",
    access: "agent",
    needs: "lease",
    args: ["jobId"],
    bodyLimit: batchLimit,
    input: z.strictObject({ jobId, batch: z.int().positive(), chunks: z.array(RunnerChunk).min(1).max(200) }),
    answer: Done,
  }),
  /** Frames are numbered by the runner from 1; what it had to leave out leaves a gap. */
  appendTerminalFrames: operation({
    method: "POST",
    path: "/api/dispatch/:jobId/frames",
    access: "agent",
    needs: "lease",
    args: ["jobId"],
    bodyLimit: batchLimit,
    input: z.strictObject({ jobId, frames: z.array(ConsoleFrame).min(1).max(128) }),
    answer: Done,
  }),
  reportJobProgress: operation({
    method: "PATCH",
    path: "/api/dispatch/:jobId/progress",
    access: "agent",
    needs: "lease",
    args: ["jobId"],
    input: JobProgress.extend({ jobId }),
    answer: z.strictObject({ interruptRequested: z.boolean(), deadlineAt: IsoTime }),
  }),
  /** How one try of a loop went. The answer says whether there is another. */
  recordLoopIteration: operation({
    method: "POST",
    path: "/api/dispatch/:jobId/iterations",
    access: "agent",
    needs: "lease",
    args: ["jobId", "iteration"],
    input: z.strictObject({ jobId, iteration: LoopIteration }),
    answer: z.strictObject({ next: z.enum(["continue", "stop"]), run: LoopRun }),
  }),
  /** Comes after the job's last chunk. The same report again gets the same answer. */
  finishDispatchJob: operation({
    method: "POST",
    path: "/api/dispatch/:jobId/finish",
    access: "agent",
    needs: "lease",
    args: ["jobId"],
    pick: "job",
    input: JobReport.extend({ jobId }),
    answer: z.strictObject({ job: DispatchJob }),
  }),
  /** What the agent still has to be told. Listed until it is acknowledged, so a lost answer loses nothing. */
  listControlIntents: operation({
    method: "GET",
    path: "/api/dispatch/:jobId/intents",
    access: "agent",
    needs: "lease",
    args: ["jobId"],
    input: z.strictObject({ jobId }),
    answer: AgentControlIntentList,
  }),
  ackControlIntent: operation({
    method: "POST",
    path: "/api/dispatch/:jobId/intents/:intentId/ack",
    access: "agent",
    needs: "lease",
    args: ["jobId", "intentId"],
    pick: "intent",
    input: AgentControlAck.extend({ jobId, intentId: z.string() }),
    answer: z.strictObject({ intent: AgentControlIntent }),
  }),
};
