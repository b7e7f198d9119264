/**
 * Keeps the newest records of a supervised session's feed and tells when to ask again. Each page
 * is merged into the view by record key, so pages may overlap, and the merged view has to be
 * passed in with the next page. The functions at the end serve the time before a session can be
 * read: how long to wait between tries, and which reasons are worth another try.
 */
const RECORDS_KEPT = 500;

export const MANAGED_SESSION_PREFLIGHT_RETRY_INITIAL_MS = 1000;
export const MANAGED_SESSION_PREFLIGHT_RETRY_CAP_MS = 8000;
export const MANAGED_SESSION_PREFLIGHT_UNBOUND_REASON = "No supervised session is bound to this job yet.";
export const MANAGED_SESSION_PREFLIGHT_LEDGER_UNAVAILABLE_REASON =
  "The session event ledger is unavailable. The feed cannot be read right now.";

export interface FeedPage<Item extends { key: string }, Display extends { live: boolean }> {
  sessionId: string;
  jobId: string;
  display: Display;
  records: readonly Item[];
  nextCursor: number;
  hasMore: boolean;
  truncated: boolean;
}

/** The end of a supervised session's feed, as far as a view has read it. */
export interface FeedView<Item extends { key: string }, Display extends { live: boolean }> {
  cursor: number;
  seenKeys: readonly string[];
  records: readonly Item[];
  display: Display | null;
  /** Earlier records aren't here. */
  truncated: boolean;
  sessionId: string | null;
  jobId: string | null;
}

/**
 * With `never` for both types, this one value can start a view of any item and display.
 */
export const INITIAL_MANAGED_SESSION_FEED_VIEW: Readonly<FeedView<never, never>> = {
  cursor: 0,
  seenKeys: [],
  records: [],
  display: null,
  truncated: false,
  sessionId: null,
  jobId: null,
};

export function applyManagedSessionFeedView<Item extends { key: string }, Display extends { live: boolean }>(
  view: FeedView<Item, Display>,
  page: FeedPage<Item, Display>,
): { state: FeedView<Item, Display>; stop: boolean; more: boolean } {
  const { display, sessionId, jobId, hasMore } = page;
  const state = { ...applyBoundedManagedSessionWindow(view, page), display, sessionId, jobId };
  // A session that is no longer live may still have pages left, so both must be over before the
  // view stops.
  return { state, stop: !display.live && !hasMore, more: hasMore };
}

type FeedWindow<Item> = { cursor: number; seenKeys: readonly string[]; records: readonly Item[]; truncated: boolean };

function applyBoundedManagedSessionWindow<Item extends { key: string }>(
  window: FeedWindow<Item>,
  page: { nextCursor: number; records: readonly Item[]; truncated: boolean },
): FeedWindow<Item> {
  const seen = new Set(window.seenKeys);
  // `add` returns the set, which is truthy, so the filter notes each key as it lets the record
  // through. A key that occurs twice within one page is therefore also kept once.
  const fresh = page.records.filter(({ key }) => !seen.has(key) && seen.add(key));
  const all = [...window.records, ...fresh];
  const records = all.slice(-RECORDS_KEPT);
  // The keys are rebuilt from the records kept, so they stay bounded too. The cursor never moves
  // back, and `truncated` never returns to false once set. With 400 records held and 200 new ones,
  // the oldest 100 of 600 go and `truncated` is set.
  return {
    cursor: Math.max(window.cursor, page.nextCursor),
    seenKeys: records.map(({ key }) => key),
    records,
    truncated: window.truncated || page.truncated || records.length < all.length,
  };
}

/** 1, 2, 4 and then every 8 seconds. */
export function nextManagedSessionPreflightRetryMs(attempt: number): number {
  // Attempts count from 0. Fractions are rounded down, and negative or non-finite ones count as 0:
  // 2.7 gives two doublings, so 4000 ms.
  const doublings = Number.isFinite(attempt) ? Math.max(0, Math.floor(attempt)) : 0;
  return Math.min(MANAGED_SESSION_PREFLIGHT_RETRY_INITIAL_MS * 2 ** doublings, MANAGED_SESSION_PREFLIGHT_RETRY_CAP_MS);
}

export function isRetryableManagedSessionPreflightFallback(fallback: { reason: string; retryable?: boolean }): boolean {
  // An explicit flag wins, even when it is false; the reason decides only where there is none.
  return fallback.retryable ?? isRetryableManagedSessionPreflightReason(fallback.reason);
}

/**
 * Compares whole strings, so rewording a reason at its source without changing the constant here
 * ends the retries.
 */
export function isRetryableManagedSessionPreflightReason(reason: string): boolean {
  return (
    reason === MANAGED_SESSION_PREFLIGHT_UNBOUND_REASON ||
    reason === MANAGED_SESSION_PREFLIGHT_LEDGER_UNAVAILABLE_REASON
  );
}
