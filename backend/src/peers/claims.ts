/*
 * Lets the agents of a chat claim files, folders and symbols, so that two of them don't edit the
 * same thing unnoticed. Claims are rows that count as live until they are released or expire. A
 * claim that meets another agent's edit is stored too, marked as refused, and listOpenConflicts
 * later compares these with the claims that hold. The end of a job releases all it had.
 */
import { parseClaimCoordinate } from "@zova/contracts/peer/coordinate";
import {
  CLAIM_LIFETIME_MS,
  type ClaimConflict,
  type ClaimIntent,
  type ClaimResult,
  type CoordinationClaim,
} from "@zova/contracts/peer/coordination";
import { getChat } from "../chats/chats.ts";
import { onJobEnded } from "../jobs/end-job.ts";
import { getJob } from "../jobs/jobs.ts";
import type { Store } from "../storage/store.ts";
import { type CrewMember, nameOf, roleOf } from "./crew-member.ts";

onJobEnded((store, { id }) => releaseClaims(store, id));

interface ClaimRow {
  id: string;
  jobId: string;
  coordinate: string;
  intent: ClaimIntent;
  refused: number;
  createdAt: string;
  expiresAt: string;
}

/** Gives what no other agent of the chat edits right now, and says who has the rest. */
export function claim(
  store: Store,
  member: CrewMember,
  coordinates: readonly string[],
  intent: ClaimIntent,
): ClaimResult {
  // Only an edit can be refused, and only because of another agent's claim; an agent never stands
  // in its own way.
  const held = intent === "edit" ? listLiveClaims(store, member.chatId).filter(({ jobId }) => jobId !== member.id) : [];
  const { workspacePath } = getChat(store, member.chatId);
  const granted: CoordinationClaim[] = [];
  const conflicts: ClaimConflict[] = [];
  // The Set drops repeated coordinates, so each gets one answer.
  for (const coordinate of new Set(coordinates)) {
    const holder = held.find((other) => isHeldAgainst(other, coordinate));
    // Stored even when there is a holder: without the refused row, listOpenConflicts wouldn't know
    // that this agent is waiting.
    const row = keepClaim(store, member, { coordinate, intent, refused: Number(holder !== undefined) });
    if (holder) conflicts.push(conflictOf(store, holder, coordinate));
    else granted.push({ ...claimOf(member, row), workspacePath });
  }
  return {
    granted,
    conflicts,
    dependencyWarnings: [],
    dependencyCoverage: { status: "unavailable", reason: "graph-unavailable", neighbours: 0 },
  };
}

export function releaseClaims(store: Store, jobId: string, coordinates?: readonly string[]): number {
  // Without coordinates all open claims of the job are released. An empty list becomes "[]" and
  // releases none.
  return store.run(
    `UPDATE coordination_claims SET released_at = @now WHERE job_id = @jobId AND released_at IS NULL
       AND (@coordinates IS NULL OR coordinate IN (SELECT value FROM json_each(@coordinates)))`,
    { jobId, now: store.now(), coordinates: coordinates ? JSON.stringify(coordinates) : null },
  );
}

/** Who edits what somebody else wants to edit too. */
export function listOpenConflicts(store: Store, chatId: string): ClaimConflict[] {
  const live = listLiveClaims(store, chatId);
  const waiting = live.filter(({ refused }) => refused);
  // The holder is looked up anew, so a conflict is gone as soon as the holder's claim is released
  // or expires, though the waiting row still says refused.
  return waiting.flatMap(({ jobId, coordinate }) => {
    const holder = live.find((other) => other.jobId !== jobId && isHeldAgainst(other, coordinate));
    return holder ? [conflictOf(store, holder, coordinate)] : [];
  });
}

export function listLiveClaims(store: Store, chatId: string): ClaimRow[] {
  return store.all<ClaimRow>(
    `SELECT id, job_id AS jobId, coordinate, intent, refused, at AS createdAt, expires_at AS expiresAt
     FROM coordination_claims WHERE chat_id = ? AND released_at IS NULL AND expires_at > ? ORDER BY id`,
    [chatId, store.now()],
  );
}

function keepClaim(
  store: Store,
  { id: jobId, chatId, rootJobId }: CrewMember,
  { coordinate, intent, refused }: Pick<ClaimRow, "coordinate" | "intent" | "refused">,
): ClaimRow {
  const expiresAt = store.now(CLAIM_LIFETIME_MS);
  // Claiming the same coordinate with the same intent again renews the open row: it keeps its id
  // and creation time and gets a new expiry and a new refused value. This also revives a row that
  // expired without being released. A released row doesn't count, so a new one is inserted after
  // it.
  store.run(
    `INSERT INTO coordination_claims (id, chat_id, mission_id, job_id, coordinate, intent, refused, at, expires_at)
     VALUES (@id, @chatId, @rootJobId, @jobId, @coordinate, @intent, @refused, @now, @expiresAt)
     ON CONFLICT (job_id, coordinate, intent) WHERE released_at IS NULL
     DO UPDATE SET refused = excluded.refused, expires_at = excluded.expires_at`,
    { id: store.newId(), chatId, rootJobId, jobId, coordinate, intent, refused, now: store.now(), expiresAt },
  );
  // Read back because a renewed row has its old id, not the one just made. Intent is part of the
  // match, since an agent may hold one coordinate with two intents.
  return listLiveClaims(store, chatId).find(
    (row) => row.jobId === jobId && row.coordinate === coordinate && row.intent === intent,
  ) as ClaimRow;
}

/**
 * A refused claim holds nothing, so two waiting agents don't block each other.
 */
function isHeldAgainst({ intent, refused, coordinate }: ClaimRow, wanted: string): boolean {
  return intent === "edit" && !refused && overlap(coordinate, wanted);
}

/** A file's claim covers all that is in it, a folder's all its files. */
export function overlap(a: string, b: string): boolean {
  const [one, other] = [parseClaimCoordinate(a), parseClaimCoordinate(b)];
  // Two symbols, or a coordinate without a file, overlap only when they are equal. Two symbols of
  // one file can thus be edited by different agents.
  if (!one?.file || !other?.file || (one.kind === "symbol" && other.kind === "symbol")) return a === b;
  // The slash at the end makes the prefix stop at a whole name: "src/" contains "src/a.ts/", but
  // "src/a/" doesn't contain "src/ab/".
  const [first, second] = [one.file, other.file].map((file) => `${file.replace(/\/+$/, "")}/`) as [string, string];
  return first.startsWith(second) || second.startsWith(first);
}

function claimOf(member: CrewMember, { refused, jobId, ...row }: ClaimRow): Omit<CoordinationClaim, "workspacePath"> {
  return {
    version: 1,
    ...row,
    chatId: member.chatId,
    missionId: member.rootJobId,
    jobId,
    coordinateKind: parseClaimCoordinate(row.coordinate)?.kind ?? "path",
    role: roleOf(member),
    vendor: member.vendor,
  };
}

/**
 * The coordinate is the holder's. What was asked for is added only when it differs, as when "src"
 * is held and "src/a.ts" is wanted.
 */
function conflictOf(store: Store, { jobId, coordinate, expiresAt }: ClaimRow, wanted: string): ClaimConflict {
  const holder = getJob(store, jobId);
  const name = nameOf(store, holder);
  return {
    coordinateKind: parseClaimCoordinate(coordinate)?.kind ?? "path",
    coordinate,
    ...(wanted !== coordinate && { requestedCoordinate: wanted }),
    heldByJobId: jobId,
    heldByRole: roleOf(holder),
    heldByVendor: holder.vendor,
    ...(name !== undefined && { heldByName: name }),
    expiresAt,
  };
}
