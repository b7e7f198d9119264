/*
 * Describes a recurring piece of work and the answer to whether one occurrence of it needs a
 * person's decision. The answer is told apart by its state: the negative one carries nothing more,
 * while the other embeds the full recipe beside its digest and ids.
 */
import { z } from "zod";
import { BareDigest } from "../base/forms.ts";
import { DELEGATION_CHILD_WALL_UNIT_MS, DELEGATION_TREE_CHILD_SLOTS } from "../delegation/limits.ts";

/**
 * Used for the routine, revision, occurrence and task ids alike.
 */
const Id = z.string().min(1).max(256);

/** A recurring piece of work. */
export const RoutineRecipe = z.strictObject({
  version: z.literal(1),
  title: z.string().min(2).max(120),
  objective: z.string().min(1).max(100_000),
  workspacePath: z.string().min(1).max(4096),
  vendor: z.string().min(1).max(64),
  model: z.string().min(1).max(200).nullable(),
  effort: z.string().min(1).max(80).nullable(),
  maxWallMs: z.int().min(1).max(1_800_000),
  maxDescendantWallMs: z
    .int()
    .min(1)
    .max(DELEGATION_TREE_CHILD_SLOTS * DELEGATION_CHILD_WALL_UNIT_MS),
});
export type RoutineRecipe = z.infer<typeof RoutineRecipe>;

/** Whether an occurrence may run by itself or needs a person's decision first. */
export const RoutineClassification = z.discriminatedUnion("state", [
  z.strictObject({ version: z.literal(1), state: z.literal("not_routine") }),
  z.strictObject({
    version: z.literal(1),
    state: z.literal("requires_human_decision"),
    scope: z.enum(["task", "descendant"]),
    routine: z.strictObject({
      routineId: Id,
      revisionId: Id,
      occurrenceId: Id,
      taskId: Id,
      recipeDigest: BareDigest,
      recipe: RoutineRecipe,
    }),
  }),
]);
/**
 * Test the state first: only then does the type narrow to the member that has scope and routine.
 */
export type RoutineClassification = z.infer<typeof RoutineClassification>;
