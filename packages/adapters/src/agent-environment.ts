import { CREDENTIAL_WORDS } from "@zova/contracts/credentials/words";
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import type { VendorId } from "@zova/contracts/vendors/vendor-id";

/** Credentials that a vendor's tool reads besides those that the operator sets up in ZOVA. */
const ownKeys: Partial<Record<VendorId, readonly string[]>> = {
  "claude-code": [
    ...["ANTHROPIC_AUTH_TOKEN", "CLAUDE_CODE_OAUTH_TOKEN"],
    ...["CLAUDE_CODE_USE_BEDROCK", "AWS_BEARER_TOKEN_BEDROCK", "CLAUDE_CODE_USE_VERTEX"],
  ],
  codex: ["CODEX_API_KEY"],
};

/** ZOVA's own, and what the tools tell their children: a tool that finds it believes to run inside another. */
const NEVER = /^(?:ZOVA_|CLAUDECODE$|CLAUDE_CODE_|OPENCODE|AGENT$|AI_AGENT$|ELECTRON_RUN_AS_NODE$)/;

/** The runner's environment without ZOVA's variables and without every key but the vendor's own. */
export function agentEnvironment(vendor: VendorId, env: NodeJS.ProcessEnv): Record<string, string> {
  const { envKeys, forwardToRunner } = VENDOR_REGISTRY[vendor].credentials;
  const own = new Set([...(forwardToRunner ? envKeys : []), ...(ownKeys[vendor] ?? [])]);
  const foreign = new Set(Object.values(VENDOR_REGISTRY).flatMap((entry) => entry.credentials.envKeys));
  const kept = Object.entries(env).filter(
    ([name, value]) =>
      value !== undefined && (own.has(name) || !(NEVER.test(name) || foreign.has(name) || CREDENTIAL_WORDS.test(name))),
  );
  return Object.fromEntries(kept) as Record<string, string>;
}
