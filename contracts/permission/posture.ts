import { z } from "zod";
import { hasDotSegment } from "../base/dot-segments.ts";
import { trimmedText } from "../base/forms.ts";

export const ToolPosture = z.enum(["allow", "gate", "deny"]);
export type ToolPosture = z.infer<typeof ToolPosture>;

/** What reaches beyond the worktree is never allowed outright. */
const GuardedPosture = ToolPosture.exclude(["allow"]);

const postures = z.strictObject({
  read: ToolPosture,
  test: ToolPosture,
  edit: ToolPosture,
  network: GuardedPosture,
  merge: GuardedPosture,
  ship: GuardedPosture,
});

export const ToolPostureClass = postures.keyof();
export type ToolPostureClass = z.infer<typeof ToolPostureClass>;

export const TaskRadiusPrefix = trimmedText(1024).refine(
  (prefix) => !hasDotSegment(prefix),
  "task-radius prefixes must be canonical (no '.' or '..' segments)",
);

/** What agents may do by themselves, by class of action. Edits inside the task's radius have a posture of their own. */
export const ToolPostureProfile = z.strictObject({
  version: z.literal(1),
  label: trimmedText(64),
  postures,
  editInRadius: ToolPosture.default("allow"),
  taskRadius: z.array(TaskRadiusPrefix).max(64).default([]),
});
export type ToolPostureProfile = z.infer<typeof ToolPostureProfile>;

export const DEFAULT_TOOL_POSTURE_PROFILE: ToolPostureProfile = {
  version: 1,
  label: "default",
  postures: { read: "allow", test: "allow", edit: "gate", network: "gate", merge: "gate", ship: "gate" },
  editInRadius: "allow",
  taskRadius: [],
};

/** The action whose posture is asked for. */
export const ToolPostureQuery = z.strictObject({ class: ToolPostureClass, path: trimmedText(1024).optional() });
export type ToolPostureQuery = z.infer<typeof ToolPostureQuery>;
