/*
 * Holds one GitHub sign-in for the whole process and tells whether it can still be used. Until one
 * is set, the status is not connected.
 */
import { isGitHubClientId } from "@zova/client/github-identity-gate";
import type { GitHubCredential, GitHubStatus } from "@zova/contracts/github/github-credential";
import { hideFromLog } from "../log.ts";

/** In memory only: the desktop keeps the sign-in and sends it at each start. */
let credential: GitHubCredential | undefined;

export function setCredential(given: GitHubCredential): void {
  credential = given;
  // Both tokens are registered with the log so that it can leave them out.
  hideFromLog(given.accessToken);
  if (given.refreshToken) hideFromLog(given.refreshToken);
}

export function githubStatus(now: string, env: NodeJS.ProcessEnv = process.env): GitHubStatus {
  const configured = isGitHubClientId(env.ZOVA_GITHUB_CLIENT_ID);
  if (!credential) return { configured, connected: false };
  const { expiresAt, refreshToken, refreshExpiresAt, login } = credential;
  // A missing expiry counts as live; one equal to now is already over.
  const isLive = (until: string | undefined) => !until || Date.parse(until) > Date.parse(now);
  // An expired access token still counts as connected while a refresh token is live.
  const connected = isLive(expiresAt) || (refreshToken !== undefined && isLive(refreshExpiresAt));
  return { configured, connected, login, ...(expiresAt && { expiresAt }) };
}
