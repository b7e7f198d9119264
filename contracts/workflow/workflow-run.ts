import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";
import { WorkflowProposal, WorkflowRunState } from "./steps.ts";

/** A proposed plan of steps and how far it got. */
export const WorkflowRun = z.strictObject({
  id: z.string(),
  chatId: z.string(),
  status: WorkflowRunState,
  request: z.string(),
  proposal: WorkflowProposal,
  createdAt: IsoTime,
  startedAt: IsoTime.optional(),
});
export type WorkflowRun = z.infer<typeof WorkflowRun>;
