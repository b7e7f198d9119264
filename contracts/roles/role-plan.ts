/*
 * Describes which vendor holds each role in a chat, how well it fits, and which roles are left
 * without one.
 */
import { z } from "zod";
import { CrewRole } from "./crew-role.ts";

/**
 * Parsing fills in assignedBy and blocked when they are missing and drops unknown keys, so the
 * parsed binding can differ from the input. model and effort may be null as well as absent.
 */
export const RoleBinding = z.object({
  vendor: z.string().min(1).max(64),
  role: CrewRole,
  /** How well the vendor suits the role. */
  fit: z.number().min(0).max(1),
  reason: z.string().min(1).max(400),
  assignedBy: z.enum(["human", "zova"]).default("zova"),
  blocked: z.boolean().default(false),
  blockedReason: z.string().max(400).optional(),
  model: z.string().min(1).max(200).nullish(),
  effort: z.string().min(1).max(64).nullish(),
});
export type RoleBinding = z.infer<typeof RoleBinding>;

/** Which vendor fills which role in one chat. */
export const RolePlan = z.object({
  version: z.literal(1),
  chatId: z.string().min(1),
  bindings: z.array(RoleBinding).max(32),
  unfilled: z.array(CrewRole).max(8).default([]),
});
export type RolePlan = z.infer<typeof RolePlan>;
