/*
 * Describes agents that an operator adds: what is given at registration, what the full definition
 * holds, and the narrow authority such an agent has. Registration and definition share the slug,
 * command and argument rules, and ids are recognised by one prefix.
 */
import { z } from "zod";
import { trimmedText } from "../base/forms.ts";

const ID_PREFIX = "custom:";

/**
 * "Shell" already fails the lowercase form; the reserved name needs a check of its own because it
 * is well formed.
 */
export const CustomAgentSlug = z
  .string()
  .regex(
    /^[a-z0-9][a-z0-9-]{0,63}$/,
    "must be a lowercase slug: letters, digits, and hyphens, starting with a letter or digit, at most 64 characters",
  )
  .refine((slug) => slug !== "shell", "'shell' is reserved for the plain terminal and cannot be a custom agent slug");

const command = trimmedText(4096);
const args = z.array(z.string().max(4096)).max(32);

/** What the operator gives to add an agent of their own. */
export const CustomAgentRegistration = z.object({
  slug: CustomAgentSlug,
  displayName: trimmedText(60),
  shortLabel: trimmedText(24).optional(),
  iconKey: trimmedText(40).optional(),
  command,
  args: args.default([]),
});
export type CustomAgentRegistration = z.infer<typeof CustomAgentRegistration>;

/**
 * Accepts false and nothing else, so a definition that grants one of these powers does not parse.
 */
const never = z.literal(false);

/** A custom agent is a program in a terminal tab, and nothing more. */
export const CustomAgentAuthority = z.strictObject({
  terminalTabOnly: z.literal(true),
  supportedRoles: z.tuple([]),
  coordinatorSeat: never,
  dispatchable: never,
  delegatable: never,
  fleetSizeable: never,
  evaluator: never,
  planner: never,
  brainAccess: never,
  mcpInstall: never,
});

/**
 * The short label, icon key and arguments are required here, though registration may omit them.
 */
export const CustomAgentDefinition = z.object({
  id: z.string().startsWith(ID_PREFIX, `id must start with '${ID_PREFIX}'`),
  slug: CustomAgentSlug,
  displayName: trimmedText(60),
  shortLabel: trimmedText(24),
  iconKey: trimmedText(40),
  command,
  args,
  createdAt: z.string().min(1),
  authority: CustomAgentAuthority,
});
export type CustomAgentDefinition = z.infer<typeof CustomAgentDefinition>;

/**
 * Looks at the prefix without checking the slug after it. Values that are not strings give false.
 */
export function isUngovernedAgentId(id: unknown): boolean {
  return typeof id === "string" && id.startsWith(ID_PREFIX);
}
