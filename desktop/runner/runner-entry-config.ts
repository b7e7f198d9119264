/*
 * Reads the desktop runner's settings from its environment and secrets file and checks them before
 * use. Values are trimmed first, so a blank one counts as missing. The checks run in a fixed order
 * and the first failure throws, so a caller gets a complete configuration or an error.
 */
import { readRunnerSecrets } from "@zova/adapters/runner-env";
import { isLoopbackApiBase } from "@zova/client/loopback";

const MAX_HOST_LENGTH = 200;

export interface DesktopRunnerConfig {
  apiBase: string;
  agentToken: string | undefined;
  host: string;
  leaseToken: string;
}

/** What the supervisor told this process. Throws a sentence for the first thing that is wrong. */
export function readDesktopRunnerConfig(env: NodeJS.ProcessEnv): DesktopRunnerConfig {
  const secrets = readRunnerSecrets(env);
  const apiBase = readApiBase(env.ZOVA_API_BASE?.trim());
  const host = env.ZOVA_RUNNER_HOST?.trim();
  if (!host) throw new Error("ZOVA_RUNNER_HOST is required for the desktop runner");
  if (host.length > MAX_HOST_LENGTH) throw new Error("ZOVA_RUNNER_HOST must be at most 200 characters");
  const leaseToken = secrets.leaseToken?.trim() ?? "";
  // A missing token became an empty string above, so this test refuses it too.
  if (leaseToken.length < 32 || leaseToken.length > 512) {
    throw new Error("ZOVA_RUNNER_LEASE_TOKEN must contain 32–512 characters for the desktop runner");
  }
  return { apiBase, host, leaseToken, agentToken: secrets.agentToken?.trim() || undefined };
}

function readApiBase(text: string | undefined): string {
  if (!text) throw new Error("ZOVA_API_BASE is required for the desktop runner");
  // Ruled out first so that new URL below can't throw an error of its own.
  if (!URL.canParse(text)) throw new Error("ZOVA_API_BASE must be a valid loopback URL");
  if (!isLoopbackApiBase(text)) throw new Error("ZOVA_API_BASE must use http(s) on loopback");
  const url = new URL(text);
  // A bare origin has the path "/" once parsed, so it passes with or without a trailing slash.
  if (url.username || url.password || url.search || url.hash || url.pathname !== "/") {
    throw new Error(
      "ZOVA_API_BASE must be a bare origin such as http://127.0.0.1:4000 — no path, credentials, query or fragment",
    );
  }
  return url.origin;
}
