import { Chat } from "@zova/contracts/chat/chat";
import { Task } from "@zova/contracts/chat/task";
import { LaneEvent } from "@zova/contracts/events/lane-event";
import { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { MemoryNote } from "@zova/contracts/memory/memory-note";
import { HandoffPacket, PredecessorContextDocument } from "@zova/contracts/work/handoff";
import { HandoffRecord } from "@zova/contracts/work/handoff-record";
import { z } from "zod";
import { requestId, title } from "./forms.ts";
import { operation } from "./operation.ts";

const taskId = z.string();
const TaskDetail = Task.extend({
  /** Oldest first. */
  handoffs: z.array(HandoffRecord),
  /** Newest first, at most 10, with shortened briefs and results. */
  jobs: z.array(DispatchJob),
});

/** Tasks with what was done on them, and what one agent leaves to the next. */
export const taskOperations = {
  createTask: operation({
    method: "POST",
    path: "/api/tasks",
    access: "either",
    needs: "coordinator",
    args: [],
    key: "requestId",
    input: z.strictObject({
      title,
      chatId: z.string().optional(),
      workspacePath: z.string().min(1).optional(),
      /** A label, such as "quickstart"; never an authority. */
      createdBy: z.string().min(1).max(100).optional(),
      requestId,
    }),
    answer: Task,
  }),
  /** Newest activity first, at most 1000; when some must be left out, they are those of archived chats. */
  listTasks: operation({
    method: "GET",
    path: "/api/tasks",
    access: "either",
    args: [],
    pick: "tasks",
    input: z.strictObject({ chatId: z.string().optional() }),
    answer: z.strictObject({ tasks: z.array(Task) }),
  }),
  getTaskDetail: operation({
    method: "GET",
    path: "/api/tasks/:taskId",
    access: "either",
    args: ["taskId"],
    input: z.strictObject({ taskId }),
    answer: TaskDetail,
  }),
  /** Newest first, at most 100. */
  listTaskEvents: operation({
    method: "GET",
    path: "/api/tasks/:taskId/events",
    access: "either",
    args: ["taskId"],
    pick: "events",
    input: z.strictObject({ taskId }),
    answer: z.strictObject({ events: z.array(LaneEvent) }),
  }),
  /** All that an agent needs to know before it works on a task. */
  getTaskContext: operation({
    method: "GET",
    path: "/api/tasks/:taskId/context",
    access: "either",
    args: ["taskId"],
    input: z.strictObject({ taskId }),
    answer: z.strictObject({
      task: TaskDetail,
      chat: Chat.nullable(),
      notes: z.array(MemoryNote),
      /** What agents of the chat hold right now. */
      claims: z.array(z.strictObject({ jobId: z.string(), coordinate: z.string(), intent: z.string() })),
    }),
  }),
  /** Left by a job's own agent, or by its runner. */
  fileHandoff: operation({
    method: "POST",
    path: "/api/dispatch/:jobId/handoff",
    access: "agent",
    args: ["jobId", "packet"],
    key: "requestId",
    pick: "id",
    input: z.strictObject({
      jobId: z.string(),
      packet: HandoffPacket,
      requestId,
    }),
    answer: z.strictObject({ id: z.string() }),
  }),
  /** Without an id: what the agent's job was told to go on from, else the newest of its task. */
  readHandoff: operation({
    method: "GET",
    path: "/api/handoffs",
    access: "agent",
    needs: "job",
    args: ["handoffId"],
    input: z.strictObject({ handoffId: z.string().optional() }),
    answer: PredecessorContextDocument,
  }),
};
