import { Chat } from "@zova/contracts/chat/chat";
import { Task } from "@zova/contracts/chat/task";
import { DispatchInput } from "@zova/contracts/jobs/dispatch-input";
import { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { VendorId } from "@zova/contracts/vendors/vendor-id";
import { HarnessConfig } from "@zova/contracts/workflow/harness";
import { LoopRun } from "@zova/contracts/workflow/loop-run";
import { z } from "zod";
import { requestId, title, waitMs } from "./forms.ts";
import { operation } from "./operation.ts";

export const jobOperations = {
  /** Queues a job. An agent's becomes a child of its own job; a runner starts nothing but a chat's next turn. */
  enqueueDispatch: operation({
    method: "POST",
    path: "/api/dispatch",
    access: "either",
    args: [],
    key: "requestId",
    input: DispatchInput.extend({ requestId }),
    answer: z.strictObject({
      id: z.string(),
      taskId: z.string(),
      chatId: z.string().nullable(),
      vendor: z.string(),
    }),
  }),
  /** Begins a chat of its own from a task's newest ended job. */
  forkMission: operation({
    method: "POST",
    path: "/api/missions/fork",
    access: "operator",
    args: [],
    key: "requestId",
    input: z.strictObject({
      sourceJobId: z.string(),
      brief: z.string().trim().min(1).max(16_000),
      vendor: VendorId,
      title: title.optional(),
      requestId,
    }),
    answer: z.strictObject({ chat: Chat, task: Task, job: DispatchJob }),
  }),
  /** Ends what is left of the first tasks that earlier starts tried. */
  cleanupQuickstart: operation({
    method: "POST",
    path: "/api/quickstart/cleanup",
    access: "operator",
    args: [],
    input: z.strictObject({}),
    answer: z.strictObject({ tasks: z.int().min(0), jobs: z.int().min(0), approvals: z.int().min(0) }),
  }),
  /** Always the newest `limit` jobs, with shortened briefs and results; `latest` puts the newest first, else last. */
  listDispatchJobs: operation({
    method: "GET",
    path: "/api/dispatch",
    access: "either",
    args: [],
    pick: "jobs",
    input: z.strictObject({
      chatId: z.string().optional(),
      taskId: z.string().optional(),
      activeOnly: z.boolean().default(false),
      activeRootOnly: z.boolean().default(false),
      latest: z.boolean().default(false),
      limit: z.int().min(1).max(200).default(200),
    }),
    answer: z.strictObject({ jobs: z.array(DispatchJob) }),
  }),
  getDispatchJob: operation({
    method: "GET",
    path: "/api/dispatch/:jobId",
    access: "either",
    args: ["jobId"],
    pick: "job",
    input: z.strictObject({
      jobId: z.string(),
      /** Wait this long for the job's end. */
      waitMs,
    }),
    answer: z.strictObject({ job: DispatchJob }),
  }),
  /** Newest first, at most 200. */
  listLoopRuns: operation({
    method: "GET",
    path: "/api/loops",
    access: "either",
    args: [],
    pick: "runs",
    input: z.strictObject({ chatId: z.string().optional() }),
    answer: z.strictObject({ runs: z.array(LoopRun) }),
  }),
  /** A run that has ended stays as it is, and is answered. */
  updateLoopRun: operation({
    method: "PATCH",
    path: "/api/loops/:loopId",
    access: "operator",
    args: [],
    pick: "run",
    input: z.strictObject({ loopId: z.string(), status: z.literal("aborted"), stopReason: z.string().min(1).max(300) }),
    answer: z.strictObject({ run: LoopRun }),
  }),
  getHarness: operation({
    method: "GET",
    path: "/api/harnesses/:key",
    access: "either",
    args: ["key"],
    pick: "config",
    input: z.strictObject({ key: z.string() }),
    answer: z.strictObject({ config: HarnessConfig }),
  }),
};
