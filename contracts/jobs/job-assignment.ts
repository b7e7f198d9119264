import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";
import { laneProfileSchema } from "../vendors/lane-profile.ts";
import { HandoffRecord } from "../work/handoff-record.ts";
import { HarnessConfig } from "../workflow/harness.ts";
import { LoopConfig } from "../workflow/loop.ts";
import { DispatchJob } from "./dispatch-job.ts";

/** Who said something in the chat, as the next turn's prompt tells it. */
export const ChatMessage = z.strictObject({
  speaker: z.enum(["operator", "orchestrator", "event"]),
  text: z.string(),
});
export type ChatMessage = z.infer<typeof ChatMessage>;

/** A job with all that its runner needs to carry it out. */
export const JobAssignment = z.strictObject({
  job: DispatchJob,
  /** The agent's own token. It is told once, opens nothing but the job's chat, and dies with the job. */
  token: z.string(),
  deadlineAt: IsoTime,
  /** How the operator wants this vendor's agents to be launched. */
  profile: laneProfileSchema,
  harness: HarnessConfig.nullable(),
  loop: LoopConfig.nullable(),
  /** The vendor's session that a resumed job goes on with. */
  resumeSessionId: z.string().nullable(),
  /** What another agent left for this job to go on from: its words, to be read as data. */
  handoff: HandoffRecord.nullable(),
  /** For a turn of the orchestrator: what was said in the chat before, oldest first, cut to what fits a prompt. */
  conversation: z.array(ChatMessage),
});
export type JobAssignment = z.infer<typeof JobAssignment>;
