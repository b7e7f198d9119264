import { z } from "zod";
import { CrewRole } from "../roles/crew-role.ts";
import { VendorId } from "../vendors/vendor-id.ts";
import { LoopConfig } from "../workflow/loop.ts";
import { DispatchJob } from "./dispatch-job.ts";

export const BRIEF_MAX = 65_536;

/** Names that reach a vendor's command line: none may pass for an option. */
const launchWord = z.string().trim().min(1).max(200).regex(/^[^-]/, "must not look like a flag");

const durationMs = z.int().min(1000).max(86_400_000);

/** What the caller wants done. Who the caller is, and with that the new job's parent, comes from the token. */
export const DispatchInput = z.strictObject({
  kind: DispatchJob.shape.kind.default("oneshot"),
  vendor: VendorId,
  brief: z
    .string()
    .max(BRIEF_MAX)
    .refine((brief) => brief.trim() !== "", "The brief is empty."),
  chatId: z.string().optional(),
  /** Absent: the job gets a task of its own. */
  taskId: z.string().optional(),
  workspacePath: z.string().min(1).optional(),
  /** "orchestrator" runs the chat's next turn, "delegate" is a worker that may have workers of its own. */
  capabilityMode: z.enum(["orchestrator", "delegate"]).optional(),
  role: CrewRole.optional(),
  harnessKey: z.string().min(1).max(100).optional(),
  model: launchWord.optional(),
  effort: launchWord.optional(),
  loop: LoopConfig.optional(),
  maxWallMs: durationMs.optional(),
  /** The time that all descendants of a root may use together. */
  maxDescendantWallMs: durationMs.optional(),
  /** The first line of the job in its stream; agents can't give one. */
  opening: z.strictObject({ kind: z.enum(["user.message", "milestone"]), content: z.string().min(1) }).optional(),
  /** The ended job that this one goes on with. */
  resumeOfJobId: z.string().optional(),
  citedHandoffId: z.string().optional(),
  /** A label, such as "operator"; never an authority. */
  dispatchedBy: z.string().min(1).max(100).optional(),
});
export type DispatchInput = z.infer<typeof DispatchInput>;
