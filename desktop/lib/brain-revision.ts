import { setTimeout as sleep } from "node:timers/promises";
import type { ZovaApiClient } from "@zova/client/api-client";

type Client = Pick<ZovaApiClient, "getRevision">;

const WAIT_MS = 20_000;
/** While much happens, the brain isn't asked again for each change. */
const PAUSE_MS = 1000;
/** Some answers change by time alone, as when a grant ends. */
const GOOD_FOR_MS = 60_000;

export interface BrainRevision {
  /**
   * The same read, which answers as before while it is asked the same and nothing changed in the brain.
   * An answer that isn't whole is never kept.
   */
  remember<Question extends unknown[], Answer>(
    read: (...question: Question) => Promise<Answer>,
    isWhole?: (answer: Answer) => boolean,
  ): (...question: Question) => Promise<Answer>;
  /** This desktop changed something itself, and the next look has to show it. */
  noteWrite(): void;
  /** Until then the brain is asked each time. */
  follow(): Promise<never>;
}

/** Has the brain tell of changes, so that looks at it cost no request as long as nothing happens. */
export function createBrainRevision(client: () => Client): BrainRevision {
  /** The brain says so as soon as it has another one. */
  let watched: { revision: string; by: Client } | undefined;
  let isCertain = false;
  let writes = 0;

  async function now(): Promise<string> {
    const by = client();
    if (isCertain && watched?.by === by) return watched.revision;
    const writesBefore = writes;
    const revision = await by.getRevision();
    isCertain = writes === writesBefore && watched?.by === by && watched.revision === revision;
    return revision;
  }

  return {
    remember<Question extends unknown[], Answer>(
      read: (...question: Question) => Promise<Answer>,
      isWhole: (answer: Answer) => boolean = () => true,
    ) {
      let last: { asked: string; revision: string; readAt: number; answer: Answer } | undefined;
      return async (...question: Question) => {
        const revision = await now().catch(() => undefined);
        const asked = JSON.stringify(question);
        const isSame = last?.asked === asked && last.revision === revision;
        if (last && isSame && performance.now() - last.readAt < GOOD_FOR_MS) return last.answer;
        const readAt = performance.now();
        const answer = await read(...question);
        last = revision !== undefined && isWhole(answer) ? { asked, revision, readAt, answer } : undefined;
        return answer;
      };
    },
    noteWrite() {
      writes += 1;
      isCertain = false;
    },
    async follow() {
      for (;;) {
        const by = client();
        try {
          const revision = await by.getRevision();
          watched = { revision, by };
          while (by === client() && (await by.getRevision({ since: revision, waitMs: WAIT_MS })) === revision);
        } catch {
          // Whoever looks at the brain now learns the reason.
        }
        watched = undefined;
        await sleep(PAUSE_MS, undefined, { ref: false });
      }
    },
  };
}
