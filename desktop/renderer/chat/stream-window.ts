/**
 * Reads a numbered stream in pages and keeps its tail for a view. `poll` fetches what follows the
 * cursor and moves the cursor on; until `ack` says that the page was shown, further polls are
 * skipped, so the reader stays at most one page ahead. All progress lives in one `state` object,
 * which `reset` replaces, so that a read begun earlier can tell that its page is void. Listeners
 * get a snapshot after each read, reset and acknowledgement that changed something.
 */
export const STREAM_PAGE_SIZE = 300;
export const STREAM_RETAIN = 400;
export const STREAM_TRIMMED_NOTE = "… earlier output trimmed";

interface Sequenced {
  seq: number;
}

export interface StreamPage<Item, Payload = undefined> {
  items: readonly Item[];
  /** The newest record that exists, where the reader knows it. */
  newestSeq?: number;
  /** Passed on to the one who polls. */
  payload?: Payload;
}

export interface StreamWindowOptions<Item extends Sequenced, Payload = undefined> {
  fetch: (query: { afterSeq: number; limit: number }) => Promise<readonly Item[] | StreamPage<Item, Payload>>;
  probeNewestSeq?: () => Promise<number | null>;
  /** How many items the window keeps; 0 when the view folds them itself. */
  retain?: number;
}

export interface StreamWindowSnapshot<Item> {
  chunks: readonly Item[];
  /** Items that fell off the front. */
  trimmed: number;
  /** How far the view is behind the newest record. */
  lag: number;
  /**
   * True while the lag is more than one page, or after a full page that was accepted whole.
   */
  catchingUp: boolean;
  newestSeqSeen: number;
  lastRenderedSeq: number;
  /**
   * The `seq` of the last accepted item; the next read asks for what comes after it.
   */
  cursor: number;
  inFlight: boolean;
  /**
   * Is 0 or 1, since no read begins before the last page is acknowledged.
   */
  unackedPages: number;
}

export type StreamPollResult<Item, Payload = undefined> = PollOutcome<Item, Payload> & {
  snapshot: StreamWindowSnapshot<Item>;
};

type PollOutcome<Item, Payload> =
  | { status: "ok"; page: readonly Item[]; more: boolean; payload?: Payload }
  | { status: "skipped"; reason: "in-flight" | "unacked" }
  | { status: "error"; error: unknown };

export interface StreamWindow<Item extends Sequenced, Payload = undefined> {
  /** Reads the next page. `accept` may leave items out; those after the last accepted one are read again. */
  poll(options?: { accept?: (fresh: Item[]) => readonly Item[] }): Promise<StreamPollResult<Item, Payload>>;
  /** The view has shown everything up to the cursor. */
  ack(): void;
  snapshot(): StreamWindowSnapshot<Item>;
  subscribe(listener: (snapshot: StreamWindowSnapshot<Item>) => void): () => void;
  reset(): void;
}

/**
 * Only ever spread into a new object: `state` is changed in place, and sharing this one would
 * spoil the next reset.
 */
const START = { trimmed: 0, newestSeqSeen: 0, lastRenderedSeq: 0, cursor: 0, unackedPages: 0, lastPageFull: false };

/** Reads a growing stream page by page, never further ahead than the view can follow. */
export function createStreamWindow<Item extends Sequenced, Payload = undefined>(
  options: StreamWindowOptions<Item, Payload>,
): StreamWindow<Item, Payload> {
  const retain = Math.max(0, options.retain ?? STREAM_RETAIN);
  const listeners = new Set<(snapshot: StreamWindowSnapshot<Item>) => void>();
  let state = { ...START, chunks: [] as readonly Item[] };
  let inFlight = false;

  const snapshot = (): StreamWindowSnapshot<Item> => {
    const { lastPageFull, ...shown } = state;
    // With 1000 the newest and 300 shown, the lag is 700, which is more than a page and so counts
    // as catching up.
    const lag = Math.max(0, state.newestSeqSeen - state.lastRenderedSeq);
    return { ...shown, lag, catchingUp: lag > STREAM_PAGE_SIZE || lastPageFull, inFlight };
  };
  const notify = () => {
    for (const listener of listeners) listener(snapshot());
  };

  // The items must be in rising order, as the last one becomes the cursor. An empty list moves
  // nothing and needs no acknowledgement.
  const take = (accepted: readonly Item[]) => {
    const cursor = accepted.at(-1)?.seq;
    if (cursor === undefined) return;
    state.cursor = cursor;
    state.newestSeqSeen = Math.max(state.newestSeqSeen, cursor);
    state.unackedPages++;
    // Must come before the slice below: `slice(-0)` would keep the whole list instead of nothing.
    if (retain === 0) return;
    const chunks = [...state.chunks, ...accepted];
    // 400 kept and 300 new make 700, so 300 more count as trimmed.
    state.trimmed += Math.max(0, chunks.length - retain);
    state.chunks = chunks.slice(-retain);
  };

  // Asks only after a full page. A missing probe, a failed one or a null answer gives 0, which
  // can't lower the newest number seen.
  const probeNewest = async () => {
    const newest = state.lastPageFull ? await options.probeNewestSeq?.().catch(() => null) : null;
    return newest ?? 0;
  };

  const readPage = async (accept = (fresh: Item[]): readonly Item[] => fresh): Promise<PollOutcome<Item, Payload>> => {
    // Held to notice a reset during the fetch: `reset` puts another object in place of this one.
    const readFor = state;
    const page = pageOf(await options.fetch({ afterSeq: state.cursor, limit: STREAM_PAGE_SIZE }));
    // Everything was forgotten meanwhile: the page no longer follows on.
    if (state !== readFor) return { status: "skipped", reason: "in-flight" };

    // Drops what the cursor has already passed, then sorts, since `take` relies on the order. The
    // filter made a new array, so the fetched one isn't reordered.
    const fresh = page.items.filter((item) => item.seq > state.cursor).sort((a, b) => a.seq - b.seq);
    const accepted = accept(fresh);
    // A page from which `accept` left something out doesn't count as full, even with 300 items
    // fetched.
    state.lastPageFull = page.items.length >= STREAM_PAGE_SIZE && accepted.length === fresh.length;
    take(accepted);
    const newestSeq = page.newestSeq ?? (await probeNewest());
    // The probe waited too, and a reset may have come meanwhile. Writing to the held object keeps
    // old numbers out of the new state.
    readFor.newestSeqSeen = Math.max(readFor.newestSeqSeen, newestSeq);
    const more = readFor.lastPageFull || readFor.newestSeqSeen > readFor.cursor;
    return { status: "ok", page: accepted, more, payload: page.payload };
  };

  const poll = async (accept?: (fresh: Item[]) => readonly Item[]): Promise<PollOutcome<Item, Payload>> => {
    if (inFlight) return { status: "skipped", reason: "in-flight" };
    if (state.unackedPages > 0) return { status: "skipped", reason: "unacked" };
    // Set before anything is awaited, so two polls in a row can't both read.
    inFlight = true;
    // A failed fetch, a malformed page or a throwing `accept` becomes an outcome here. Otherwise
    // `inFlight` would stay true and every later poll would be skipped.
    const outcome = await readPage(accept).catch((error: unknown) => ({ status: "error", error }) as const);
    inFlight = false;
    notify();
    return outcome;
  };

  return {
    poll: async ({ accept } = {}) => ({ ...(await poll(accept)), snapshot: snapshot() }),
    ack() {
      // A repeated acknowledgement changes nothing, so listeners aren't called.
      if (state.unackedPages === 0 && state.lastRenderedSeq >= state.cursor) return;
      state.unackedPages = 0;
      state.lastRenderedSeq = Math.max(state.lastRenderedSeq, state.cursor);
      notify();
    },
    snapshot,
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    reset() {
      // A new object, not a cleared one, as `readPage` compares identity. `inFlight` is left
      // alone: a poll right after a reset is skipped until the old read has ended.
      state = { ...START, chunks: [] };
      notify();
    },
  };
}

/**
 * Wraps a bare list as a page. Null, or an answer without a list of items, throws, and `poll`
 * reports that as an error.
 */
function pageOf<Item, Payload>(answer: readonly Item[] | StreamPage<Item, Payload>): StreamPage<Item, Payload> {
  const page = Array.isArray(answer) ? { items: answer } : (answer as StreamPage<Item, Payload> | null);
  if (!Array.isArray(page?.items)) throw new Error("stream page was malformed");
  return page;
}

/** Says how far the view is behind, while it catches up. */
export function streamLagLabel({ catchingUp, lag }: Pick<StreamWindowSnapshot<unknown>, "catchingUp" | "lag">) {
  if (!catchingUp) return null;
  return lag > 0 ? `catching up · ${lag} chunks behind` : "catching up · more output pending";
}

/**
 * Null while nothing has been trimmed, so there is no note to show.
 */
export function streamTrimLabel({ trimmed }: Pick<StreamWindowSnapshot<unknown>, "trimmed">) {
  return trimmed > 0 ? `${STREAM_TRIMMED_NOTE} (${trimmed} chunks)` : null;
}
