/*
 * Defines what the manifest of an external adapter may say. An entry names one program, the
 * operations it offers, the variables it gets as credentials, and the isolation it runs under. The
 * refusal of credential names is a function of its own, which the key schema calls, so other code
 * can give the same reason. The shared builder then turns the entry schema into a manifest with at
 * most 16 entries.
 */
import { z } from "zod";
import { plainText } from "../base/forms.ts";
import { AdapterSlug, adapterManifest, isAdapterId, processControlKeys } from "./adapter-forms.ts";

export const EXTERNAL_ADAPTER_LIMITS = {
  entries: 16,
  argsPerEntry: 32,
  argChars: 512,
  commandChars: 4096,
  displayNameChars: 80,
  authKeys: 16,
  models: 128,
  modelIdChars: 256,
  capabilities: 128,
  capabilityChars: 128,
  operations: 16,
  manifestBytes: 512 * 1024,
} as const;
const limits = EXTERNAL_ADAPTER_LIMITS;

/**
 * An entry must advertise `session.start` and `session.wait`; the others are optional.
 */
export const externalAdapterOperations = [
  "session.start",
  "session.send",
  "session.interrupt",
  "session.wait",
  "models.list",
  "auth.status",
  "conformance.describe",
] as const;

/**
 * Stricter than the shared list: a terminal adapter may set `HOME` in its environment, but an
 * external adapter cannot name it as a credential.
 */
const externalProcessControlKeys = [...processControlKeys, "HOME", "SHELL", "TMPDIR", "TMP", "TEMP"];

/**
 * Compared as whole names, so a longer name that merely contains one of these is not matched.
 */
const operatorCredentials = [
  "DATABASE_URL",
  "SSH_AUTH_SOCK",
  "DOCKER_AUTH_CONFIG",
  "GITHUB_TOKEN",
  "GH_TOKEN",
  "NPM_TOKEN",
  "AWS_ACCESS_KEY_ID",
  "AWS_SECRET_ACCESS_KEY",
  "AWS_SESSION_TOKEN",
  "CLERK_SECRET_KEY",
  "VERCEL_TOKEN",
  "RAILWAY_TOKEN",
  "SENTRY_AUTH_TOKEN",
  "POSTHOG_PERSONAL_API_KEY",
];

/** Why an adapter may not be given this variable as its credential, if it may not. */
export function externalAdapterAuthKeyRefusal(key: string): string | undefined {
  // The first rule that matches gives the reason. This one goes by prefix, the two below by exact
  // name, and a key that none matches yields undefined.
  if (key.startsWith("ZOVA_")) return "ZOVA_* control-plane keys are never adapter auth";
  if (externalProcessControlKeys.includes(key)) return "process-control keys are never adapter auth";
  if (operatorCredentials.includes(key)) return "operator credentials are never adapter auth";
}

const AuthKey = z
  .string()
  .min(1)
  .max(128)
  .regex(/^[A-Z][A-Z0-9_]*$/)
  .superRefine((key, context) => {
    const refusal = externalAdapterAuthKeyRefusal(key);
    // The reason itself becomes the message of the issue, which lands on the key's index, such as
    // `auth.envKeys.0`.
    if (refusal) context.addIssue(refusal);
  });

/** An adapter in a process of its own that speaks a line-delimited protocol. */
export const ExternalAdapterEntry = z.strictObject({
  slug: AdapterSlug,
  displayName: plainText(limits.displayNameChars),
  command: plainText(limits.commandChars).refine(
    (command) => !/[|;&<>`\\]/.test(command),
    "command is one argv0 path, never a shell expression",
  ),
  args: z.array(plainText(limits.argChars)).max(limits.argsPerEntry).default([]),
  codec: z.literal("map-ndjson-v1"),
  operations: z
    .array(z.enum(externalAdapterOperations))
    .min(1)
    .max(limits.operations)
    .refine((operations) => operations.includes("session.start"), "session.start must be advertised")
    .refine((operations) => operations.includes("session.wait"), "session.wait must be advertised"),
  capabilities: z.array(plainText(limits.capabilityChars)).max(limits.capabilities).default([]),
  auth: z.strictObject({ envKeys: z.array(AuthKey).max(limits.authKeys).default([]) }).prefault({}),
  models: z.array(plainText(limits.modelIdChars)).max(limits.models).default([]),
  isolation: z.strictObject({
    sandbox: z.literal("required"),
    process: z.literal("out-of-process"),
    processGroup: z.literal("owned"),
    network: z.enum(["deny", "loopback", "vendor-egress"]),
  }),
  artifacts: z.strictObject({ policy: z.literal("declared-run-directory-only") }),
  conformance: z.strictObject({ operation: z.literal("conformance.describe") }),
  runtime: z.strictObject({ poolable: z.literal(false), hotReload: z.literal(false) }),
});
/**
 * This is the form after parsing: args, capabilities, models and auth are present even if the
 * entry left them out. A missing `auth` is read as an empty object that still passes through its
 * schema, which fills in `envKeys`.
 */
export type ExternalAdapterEntry = z.infer<typeof ExternalAdapterEntry>;

export const ExternalAdapterManifest = adapterManifest(
  ExternalAdapterEntry,
  limits.entries,
  "too many external adapters",
);
export type ExternalAdapterManifest = z.infer<typeof ExternalAdapterManifest>;

/**
 * Narrows the value to the prefixed string type, so callers need no cast after the test.
 */
export function isExternalAdapterId(value: unknown): value is `ext:${string}` {
  return isAdapterId("ext:", value);
}
