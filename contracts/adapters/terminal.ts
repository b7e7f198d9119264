/*
 * Defines the manifest of command-line agents that run in a terminal. The limits feed two things:
 * the schemas that check an entry, and the function that works out how large a manifest within
 * them can get. A change to a limit therefore moves both. Entries need little more than a slug and
 * a command, as the rest is optional or has a default.
 */
import { z } from "zod";
import { AdapterSlug, adapterManifest, isAdapterId, processControlKeys } from "./adapter-forms.ts";

/**
 * Plain numbers instead of the literal values below, so the size can be computed for other limits
 * too. The two readiness timeouts are in milliseconds.
 */
export interface TerminalAdapterLimits {
  entries: number;
  argsPerEntry: number;
  argLength: number;
  commandLength: number;
  envKeys: number;
  envKeyLength: number;
  envValueLength: number;
  slugLength: number;
  displayNameLength: number;
  readinessArgs: number;
  readinessTimeoutMsMin: number;
  readinessTimeoutMsMax: number;
}

/**
 * The slug length repeats what `AdapterSlug` allows, one character and up to 63 more. Change both
 * together, or the computed size no longer fits the slugs.
 */
export const TERMINAL_ADAPTER_LIMITS: Readonly<TerminalAdapterLimits> = {
  entries: 32,
  argsPerEntry: 32,
  argLength: 200,
  commandLength: 4096,
  envKeys: 16,
  envKeyLength: 32,
  envValueLength: 256,
  slugLength: 64,
  displayNameLength: 60,
  readinessArgs: 8,
  readinessTimeoutMsMin: 50,
  readinessTimeoutMsMax: 30_000,
};
/**
 * For the schemas; the size function at the end has a parameter of the same name that hides it.
 */
const limits = TERMINAL_ADAPTER_LIMITS;

/** Terminals take tabs; every other control character is refused. */
function hasControlCharacter(text: string): boolean {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for
  return /[\u0000-\u0008\u000a-\u001f\u007f]/.test(text);
}

/**
 * An empty argument is refused, unlike an empty value in the environment.
 */
const Argument = z
  .string()
  .min(1)
  .max(limits.argLength)
  .refine((text) => !hasControlCharacter(text), "argument contains a control character");

/**
 * `lower` fails on its form, while `PATH` is well formed and fails on the shared list.
 */
const EnvKey = z
  .string()
  .min(1)
  .max(limits.envKeyLength)
  .regex(/^[A-Z][A-Z0-9_]*$/)
  .refine((key) => !processControlKeys.includes(key), "env key is in the process-control refusal set");

const EnvValue = z
  .string()
  .max(limits.envValueLength)
  .refine((text) => !hasControlCharacter(text), "env value contains a control character");

/** A command-line agent that runs in a terminal. */
export const TerminalAdapterEntry = z.strictObject({
  slug: AdapterSlug,
  displayName: z.string().trim().min(1).max(limits.displayNameLength).optional(),
  command: z
    .string()
    .trim()
    .min(1)
    .max(limits.commandLength)
    .refine(
      (command) => !hasControlCharacter(command) && !/[|;$<>`\\]/.test(command),
      "command is argv0 only — no shell metacharacters",
    ),
  args: z.array(Argument).max(limits.argsPerEntry).default([]),
  env: z
    .record(EnvKey, EnvValue)
    .refine((env) => Object.keys(env).length <= limits.envKeys, "too many env keys")
    .default({}),
  readinessArgs: z.array(Argument).max(limits.readinessArgs).optional(),
  readinessTimeoutMs: z.int().min(limits.readinessTimeoutMsMin).max(limits.readinessTimeoutMsMax).optional(),
  inputEncoding: z.literal("utf8-newline").default("utf8-newline"),
  processModel: z.literal("foreground").default("foreground"),
  interrupt: z.literal("process-group").default("process-group"),
  completeHook: z.strictObject({ channel: z.literal("driver-reported") }).optional(),
});
export type TerminalAdapterEntry = z.infer<typeof TerminalAdapterEntry>;

/**
 * The builder also requires each key of the record to equal its entry's slug.
 */
export const TerminalAdapterManifest = adapterManifest(TerminalAdapterEntry, limits.entries, "too many entries");
export type TerminalAdapterManifest = z.infer<typeof TerminalAdapterManifest>;

export function isTerminalAdapterId(value: unknown): value is `term:${string}` {
  return isAdapterId("term:", value);
}

/** The size of the largest manifest within the limits, at four bytes a character: a reader stops there. */
export function terminalAdapterManifestMaxBytesFromLimits(limits: Readonly<TerminalAdapterLimits>): number {
  // With the limits above this is 200 * 4 + 16 = 816, used for the normal and the readiness
  // arguments alike.
  const argument = limits.argLength * 4 + 16;
  const args = 16 + limits.argsPerEntry * argument;
  // Counts the full number of variables at full length: 16 + 16 * (128 + 1024 + 16) = 18,704.
  const env = 16 + limits.envKeys * (limits.envKeyLength * 4 + limits.envValueLength * 4 + 16);
  const readiness = 24 + limits.readinessArgs * argument;
  // The slug counts twice because it is both the record key and a member of the entry. This gives
  // 512 + 240 + 16,384 = 17,136.
  const names = limits.slugLength * 4 * 2 + limits.displayNameLength * 4 + limits.commandLength * 4;
  // One entry comes to 17,136 + 26,128 + 18,704 + 6,552 + 512 = 69,032. Times 32, with 64 and
  // 8,192 added, that is 2,217,280. A new member with text of its own needs a term here, or a
  // valid manifest could exceed the result.
  return 64 + limits.entries * (names + args + env + readiness + 512) + 8192;
}
