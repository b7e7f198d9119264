import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { z } from "zod";

interface Build {
  env: NodeJS.ProcessEnv;
  /** A packaged build that was given to people. */
  distributed: boolean;
}

/** Without a client id nobody could sign in, so nobody is asked to. */
export function githubIdentityGateRequired({ env }: Pick<Build, "env">): boolean {
  return isGitHubClientId(env.ZOVA_GITHUB_CLIENT_ID);
}

export function githubIdentityGateMisconfigured({ env, distributed }: Build): boolean {
  return distributed && !githubIdentityGateRequired({ env });
}

/** Somebody meant people to sign in, and the id can't be one. */
export function githubIdentityGateDoorMissing({ env }: Pick<Build, "env">): boolean {
  return Boolean(env.ZOVA_GITHUB_CLIENT_ID?.trim()) && !githubIdentityGateRequired({ env });
}

export function githubIdentityGateDoorMissingWarning(surface: string): string {
  return `[github-gate] ZOVA_GITHUB_CLIENT_ID is not a GitHub client id, so nobody can sign in on this ${surface}. Correct it or remove it.`;
}

export function isGitHubClientId(id: string | undefined): boolean {
  const length = id?.trim().length ?? 0;
  return length >= 8 && length <= 200;
}

/** What a feature shows that can't work without a GitHub account. */
export interface IdentityNeeded {
  feature: string;
  why: string;
  surface: string;
  message: string;
}

export function identityNeededFor(need: Omit<IdentityNeeded, "message">): IdentityNeeded {
  return { ...need, message: `${need.feature}: sign in with GitHub first, since ${need.why}.` };
}

const localModePath = (dataDir: string) => join(dataDir, "github-local-mode");

export function localModeChosen(dataDir: string): boolean {
  return existsSync(localModePath(dataDir));
}

/** Answers whether the choice is kept. */
export function chooseLocalMode(dataDir: string): boolean {
  try {
    mkdirSync(dataDir, { recursive: true, mode: 0o700 });
    writeFileSync(localModePath(dataDir), "", { mode: 0o600 });
    return true;
  } catch {
    return false;
  }
}

export function clearLocalMode(dataDir: string): void {
  rmSync(localModePath(dataDir), { force: true });
}

/** The sign-in that this machine's ZOVA tools share. */
const IdentityCredential = z.object({ token: z.string().min(1), github: z.object({ login: z.string() }) });
type IdentityCredential = z.infer<typeof IdentityCredential>;

type IdentityCredentialRead =
  { ok: true; credential: IdentityCredential } | { ok: false; reason: "absent" | "unreadable"; detail: string };

const identityPath = (dataDir: string) => join(dataDir, "github-identity.json");

export function readIdentityCredential(dataDir: string): IdentityCredentialRead {
  const path = identityPath(dataDir);
  if (!existsSync(path)) return { ok: false, reason: "absent", detail: "Nobody has signed in on this machine." };
  try {
    return { ok: true, credential: IdentityCredential.parse(JSON.parse(readFileSync(path, "utf8"))) };
  } catch {
    // The parser's message could quote the token.
    return { ok: false, reason: "unreadable", detail: `${path} can't be read. Sign in again.` };
  }
}

export function clearIdentityCredential(dataDir: string): { ok: boolean; detail?: string } {
  try {
    rmSync(identityPath(dataDir), { force: true });
    return { ok: true };
  } catch (error) {
    return { ok: false, detail: (error as Error).message };
  }
}
