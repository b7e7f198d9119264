/*
 * Reads what a vendor's own tool printed about its sign-in, and words the advice for a sign-in
 * that was refused. A run without an exit code is settled first; then a reader picked by vendor
 * judges the output, and vendors without a reader are judged by exit code.
 */
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import type { VendorId } from "@zova/contracts/vendors/vendor-id";
import type { ToolOutput } from "./run-tool.ts";

export interface SignIn {
  state: "authenticated" | "signed-out" | "provider-unconfigured" | "unknown";
  method?: "api-key";
}

/** For a person whose sign-in was refused. */
export function howToSignIn(vendor: VendorId): string {
  const { displayName, readiness } = VENDOR_REGISTRY[vendor];
  return `Sign in to ${displayName} again (\`${readiness.loginCommand}\`) or replace its key.`;
}

/** Each tool says in its own way whether somebody is signed in. */
export function signInOf(vendor: VendorId, output: ToolOutput): SignIn {
  // Null also covers output that outgrew runTool's buffer, so nothing is read from a text that may
  // be cut.
  if (output.exitCode === null) return { state: "unknown" };
  return (readers[vendor] ?? byExitCode)(output);
}

const readers: Partial<Record<VendorId, (output: ToolOutput) => SignIn>> = {
  "claude-code": ({ text }) => {
    const loggedIn = /"loggedIn"\s*:\s*(true|false)/.exec(text)?.[1];
    // Older versions don't know the question.
    if (!loggedIn) return { state: "unknown" };
    if (loggedIn === "false") return { state: "signed-out" };
    return { state: "authenticated", ...(/"authMethod"\s*:\s*"api_key"/.test(text) && { method: "api-key" }) };
  },
  codex: (output) => {
    const isKey = /API key/i.test(output.text);
    return { ...byExitCode(output), ...(output.exitCode === 0 && isKey && { method: "api-key" }) };
  },
  // Succeeds in any case: only the count tells.
  opencode: ({ text }) => {
    // "0 credentials" and "2 environment variables" give [0, 2], which counts as signed in; "0
    // credentials" alone gives [0], which means no provider.
    const counts = [...text.matchAll(/(\d+) (?:credentials?|environment variables?)/gi)].map((match) =>
      Number(match[1]),
    );
    if (counts.length === 0) return { state: "unknown" };
    return { state: counts.some((count) => count > 0) ? "authenticated" : "provider-unconfigured" };
  },
};

function byExitCode({ exitCode, text }: ToolOutput): SignIn {
  // The text can overrule a zero exit code: "Not logged in" is signed-out even then.
  return { state: exitCode === 0 && !/not (?:logged|signed) in/i.test(text) ? "authenticated" : "signed-out" };
}
