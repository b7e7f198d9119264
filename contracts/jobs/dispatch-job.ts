import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";

export const DispatchJobStatus = z.enum(["queued", "running", "done", "failed", "interrupted"]);
export type DispatchJobStatus = z.infer<typeof DispatchJobStatus>;

/** One unit of agent work. A root has no parent; null is sent, never left out. */
export const DispatchJob = z.strictObject({
  id: z.string(),
  chatId: z.string().nullable(),
  taskId: z.string(),
  parentJobId: z.string().nullable(),
  rootJobId: z.string(),
  delegationDepth: z.int().min(0),
  kind: z.enum(["oneshot", "session", "loop"]),
  capabilityMode: z.string().nullable(),
  role: z.string().nullable(),
  harnessKey: z.string().nullable(),
  vendor: z.string(),
  agentId: z.string().nullable(),
  model: z.string().nullable(),
  effort: z.string().nullable(),
  brief: z.string(),
  status: DispatchJobStatus,
  workspacePath: z.string().nullable(),
  executionPath: z.string().nullable(),
  ptySessionId: z.string().nullable(),
  /** The vendor's own id of the agent's session, by which it can be opened again. */
  vendorSessionId: z.string().nullable(),
  exitCode: z.int().nullable(),
  result: z.string().nullable(),
  failureClass: z.string().nullable(),
  currentActivity: z.string().nullable(),
  interruptRequested: z.boolean(),
  waitingApproval: z.boolean(),
  terminalSeenByParent: z.boolean(),
  resumedAt: IsoTime.nullable(),
  resumedByJobId: z.string().nullable(),
  createdAt: IsoTime,
  startedAt: IsoTime.nullable(),
  lastProgressAt: IsoTime.nullable(),
  endedAt: IsoTime.nullable(),
});
export type DispatchJob = z.infer<typeof DispatchJob>;
