/*
 * Finds out in up to three stages whether a vendor's tool can be used. It first looks for a
 * candidate that prints a version, then for a key in the environment that agents get, and only
 * without a key does it run the tool's sign-in command. Each stage can settle the answer and
 * return early. Every returned row has the same core fields, so callers needn't know which stage
 * decided.
 */
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import type { VendorId } from "@zova/contracts/vendors/vendor-id";
import { agentEnvironment } from "./agent-environment.ts";
import { readOpencodeProviders } from "./read-opencode-providers.ts";
import { runTool, type ToolOutput } from "./run-tool.ts";
import { type SignIn, signInOf } from "./sign-in.ts";

/** Asks the vendor's own tool whether it is here and signed in. */
export async function probeVendor(vendor: VendorId, env: NodeJS.ProcessEnv = process.env): Promise<VendorReadiness> {
  const { displayName, readiness, credentials } = VENDOR_REGISTRY[vendor];
  // A key that agents don't get signs nobody in.
  const toolEnv = agentEnvironment(vendor, env);

  // Candidates are tried in the registry's order; the file that answered is also named in the
  // login hint below.
  const found = await firstAnswer(readiness.installedCandidates, readiness.versionArgs, toolEnv, printsVersion);
  if (!found) {
    return {
      vendor,
      installed: false,
      authenticated: false,
      authState: "signed-out",
      detail: `${displayName} is not installed.`,
      fixHint: readiness.installHint,
      cliVersion: null,
    };
  }

  const common = { vendor, installed: true, cliVersion: versionIn(found.output.text) };
  // Codex runs with this one alone, and its own status command doesn't look at it.
  const keys = vendor === "codex" ? ["CODEX_API_KEY"] : credentials.ownedKeys;
  // A key of blanks counts as none. With several keys set, the first in the list is the one that
  // the detail names.
  const key = keys.find((name) => toolEnv[name]?.trim());
  if (key) {
    const detail = `${displayName} uses the key in ${key}.`;
    return { ...common, authenticated: true, authState: "authenticated", credentialMethod: "api-key", detail };
  }

  // Any output will do, even from a command that failed: some tools say that they are signed out
  // with exit code 1.
  const asked = await firstAnswer(readiness.authCandidates, readiness.authArgs, toolEnv, () => true);
  const signIn: SignIn = asked ? signInOf(vendor, asked.output) : { state: "unknown" };
  // OpenCode counts sign-ins alone, not the providers that its configuration holds with their keys.
  if (vendor === "opencode" && signIn.state === "provider-unconfigured" && readOpencodeProviders(env).provider) {
    const detail = `${displayName} uses the providers of its configuration.`;
    return { ...common, authenticated: true, authState: "authenticated", credentialMethod: "custom-provider", detail };
  }
  // A check that timed out changes only the sentence in `detail`; `authState` stays what `signIn`
  // says.
  const isReady = signIn.state === "authenticated";
  return {
    ...common,
    authenticated: isReady,
    authState: signIn.state,
    ...(isReady && { credentialMethod: signIn.method ?? "vendor-login" }),
    detail: `${displayName} ${sentences[asked && asked.output.exitCode === null ? "timed-out" : signIn.state]}`,
    ...(!isReady && { fixHint: readiness.loginHint.replaceAll("{bin}", found.file) }),
  };
}

/**
 * Keyed by the sign-in state, with `timed-out` added for a check that had no exit code.
 */
const sentences = {
  authenticated: "is installed and signed in.",
  "signed-out": "is installed, but not signed in.",
  "provider-unconfigured": "is installed, but has no model provider.",
  unknown: "is installed; whether it is signed in could not be read.",
  "timed-out": "is installed; the sign-in check timed out.",
} as const;

/**
 * Runs the candidates one after another and stops at the first right one, so later ones aren't
 * started. Undefined means that none gave a fitting output.
 */
async function firstAnswer(
  files: readonly string[],
  args: readonly string[],
  env: NodeJS.ProcessEnv,
  isRight: (output: ToolOutput) => boolean,
) {
  for (const file of files) {
    const output = await runTool(file, args, env);
    if (output && isRight(output)) return { file, output };
  }
  return undefined;
}

/** Some tools have common names: another program of that name says something else. */
function printsVersion({ exitCode, text }: ToolOutput): boolean {
  // No exit code means that the tool ran out of time. It still counts as installed, though its
  // version may then be null.
  return exitCode === null || (exitCode === 0 && versionIn(text) !== null);
}

function versionIn(text: string): string | null {
  // Takes the first number with a dot and what hangs on it: `2.1.0 (tool)` gives `2.1.0`,
  // `v1.2.3-beta` gives `1.2.3-beta`, and `version 7` gives null.
  return /\d+\.\d+[\w.+-]*/.exec(text)?.[0] ?? null;
}
