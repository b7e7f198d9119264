import type { ZovaApiClient } from "@zova/client/api-client";
import { ZovaApiHttpError } from "@zova/client/api-error";
import type { SessionRecovery } from "@zova/contracts/session/managed-session";
import type {
  ManagedSessionDisplay,
  ManagedSessionFeedPage,
  ManagedSessionFeedQuery,
  ManagedSessionPreflight,
  ManagedSessionQuery,
} from "../shared/requests.ts";
import { requireRendererDispatchJob } from "./renderer-chat-scope.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import type { ChatDesk } from "./selected-chat.ts";

type Client = Pick<
  ZovaApiClient,
  "getChat" | "getDispatchJob" | "listSessions" | "getSessionRecovery" | "getSessionFeedPage"
>;

interface Refusal {
  reason: string;
  /** What may be there in a moment. */
  retryable: boolean;
}

const refused = (reason: string, retryable = false): Refusal => ({ reason, retryable });
const NOT_YET = refused("No supervised session is bound to this job yet.", true);

/** Sessions that ZOVA supervises, as a window watches them. */
export function registerManagedSessionReads({ handle }: RequestHandlers, desk: ChatDesk): void {
  handle("managedSessionFeed", (query) => readRendererManagedSessionFeed(desk.client, desk.selection.chatId, query));
  handle("managedSessionPreflight", (query) =>
    readRendererManagedSessionPreflight(desk.client, desk.selection.chatId, query),
  );
}

/** Whether a job can be watched as a supervised session. */
async function readRendererManagedSessionPreflight(
  client: Client,
  selected: string | null,
  query: ManagedSessionQuery,
): Promise<ManagedSessionPreflight> {
  try {
    const found = await findSession(client, selected, query);
    if ("reason" in found) return { status: "fallback", ...found };
    const { classification } = await client.getSessionRecovery(found.sessionId);
    return { status: "supervised", ...found, display: displayOf(classification) };
  } catch (error) {
    return { status: "fallback", ...refusalOf(error) };
  }
}

async function readRendererManagedSessionFeed(
  client: Client,
  selected: string | null,
  query: ManagedSessionFeedQuery,
): Promise<ManagedSessionFeedPage> {
  const { afterCursor = 0, limit = 100 } = query;
  const malformed = !isCount(afterCursor)
    ? "afterCursor must be a non-negative integer."
    : !isCount(limit) || limit < 1 || limit > 200
      ? "limit must be an integer from 1 to 200."
      : null;
  if (malformed) return { status: "unavailable", ...refused(malformed) };
  try {
    const found = await findSession(client, selected, query);
    if ("reason" in found) return { status: "unavailable", ...refused(found.reason) };
    const { classification, owner } = await client.getSessionRecovery(found.sessionId);
    const { page, truncated } = await client.getSessionFeedPage(found.sessionId, { afterCursor, limit });
    const { session, ...snapshot } = page.snapshot;
    return {
      status: "ok",
      ...found,
      display: displayOf(classification),
      recovery: { ...classification, owner },
      snapshot: { generation: session.generation, ...snapshot },
      records: page.events.map(({ cursor, sourceEventId, text }) => ({
        kind: "event",
        key: sourceEventId,
        cursor,
        text: text.trim().replace(/\s*\n\s*/g, " "),
      })),
      nextCursor: page.nextCursor,
      hasMore: page.hasMore,
      truncated,
    };
  } catch (error) {
    return { status: "unavailable", ...refusalOf(error) };
  }
}

async function findSession(
  client: Client,
  selected: string | null,
  { jobId, sessionId, chatId = selected ?? undefined }: ManagedSessionQuery,
): Promise<Refusal | { jobId: string; sessionId: string }> {
  if (!chatId) return refused("Select a chat before watching a supervised session.");
  const job = await requireRendererDispatchJob(client, chatId, jobId).catch(() => null);
  if (!job) return refused("That dispatch is not part of this chat, so its session feed cannot be read here.");
  if (job.kind !== "session") {
    return refused('Only a managed kind:"session" job can attach to the supervised session feed.');
  }
  const sessions = await client.listSessions({ taskId: job.taskId });
  const bound = sessions.find((session) => session.jobId === job.id);
  if (sessionId !== undefined && sessionId !== bound?.id) {
    return sessions.some(({ id }) => id === sessionId)
      ? refused("That session is driven by a different job.")
      : refused("That session is not bound to this job, so its feed cannot be read here.");
  }
  return bound ? { jobId: job.id, sessionId: bound.id } : NOT_YET;
}

const labels = { live: "Live", unsupervised: "Not supervised", ended: "Ended" };

function displayOf({ verdict }: SessionRecovery["classification"]): ManagedSessionDisplay {
  return { truth: verdict, live: verdict === "live", label: labels[verdict] };
}

const isCount = (value: unknown) => Number.isSafeInteger(value) && (value as number) >= 0;

function refusalOf(error: unknown): Refusal {
  if (error instanceof ZovaApiHttpError) return refused(error.message, error.status >= 500);
  return refused("The session event ledger is unavailable. The feed cannot be read right now.", true);
}
