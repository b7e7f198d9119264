/*
 * Turns the bearer token of a request into the principal that the request is judged by. The token
 * is digested once; the digest is compared with the operator's, then with the installation's, and
 * is then looked up among the tokens of running jobs. A sender that matches none of these still
 * gets a principal, of kind nobody, so refusing is left to the caller.
 */
import { timingSafeEqual } from "node:crypto";
import type { IncomingHttpHeaders } from "node:http";
import { LEASE_HEADER } from "@zova/client/lease";
import { digestOf } from "../digest-of.ts";
import type { Store } from "../storage/store.ts";

/** Who asks. Made from the token alone; nothing in a request can change it. */
export type Principal =
  | { kind: "nobody" }
  | { kind: "operator" }
  /** This installation's own agent token; with the live lease of a host it is that host's runner. */
  | { kind: "install"; host: string | null }
  | JobPrincipal;

interface JobPrincipal {
  kind: "job";
  jobId: string;
  rootJobId: string;
  chatId: string | null;
  workspacePath: string | null;
  mode: string | null;
  role: string | null;
}

/** The two tokens of the lockfile, as digests. */
export interface TokenDigests {
  operator: string;
  install: string;
}

export function authenticate(store: Store, tokens: TokenDigests, headers: IncomingHttpHeaders): Principal {
  // The scheme may be in any case, but exactly one space and a token without whitespace must
  // follow. Any other header counts as none.
  const token = /^Bearer (\S+)$/i.exec(headers.authorization ?? "")?.[1];
  if (!token) return { kind: "nobody" };
  const digest = digestOf(token);
  if (isSame(digest, tokens.operator)) return { kind: "operator" };
  if (isSame(digest, tokens.install)) return { kind: "install", host: leasedHost(store, headers[LEASE_HEADER]) };
  return jobOfToken(store, digest) ?? { kind: "nobody" };
}

function isSame(a: string, b: string): boolean {
  // timingSafeEqual throws on inputs of different length, so the digests in TokenDigests must be
  // as long as those that digestOf returns.
  return timingSafeEqual(Buffer.from(a), Buffer.from(b));
}

function leasedHost(store: Store, lease: string | string[] | undefined): string | null {
  if (typeof lease !== "string") return null;
  const row = store.get<{ host: string }>("SELECT host FROM runner_hosts WHERE lease_hash = ?", [digestOf(lease)]);
  return row?.host ?? null;
}

function jobOfToken(store: Store, digest: string): JobPrincipal | undefined {
  // A token without expires_at works as long as its job is running; one whose expires_at equals
  // the present time is already refused. The status is read anew for each request, so a job's
  // token stops working as soon as the job leaves 'running'.
  const job = store.get<Omit<JobPrincipal, "kind">>(
    `SELECT job.id AS jobId, job.root_job_id AS rootJobId, job.chat_id AS chatId, job.workspace_path AS workspacePath,
            job.capability_mode AS mode, job.role AS role
     FROM job_tokens AS token JOIN dispatch_jobs AS job ON job.id = token.job_id
     WHERE token.digest = ? AND (token.expires_at IS NULL OR token.expires_at > ?) AND job.status = 'running'`,
    [digest, store.now()],
  );
  return job && { kind: "job", ...job };
}
