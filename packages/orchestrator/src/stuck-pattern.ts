import type { StreamChunk } from "@zova/contracts/chat/stream-chunk";

const REPEATS = 5;

/** The sentence for a chat whose last steps all failed in the same way; null for any other. */
export function detectStuckPattern(steps: readonly Pick<StreamChunk, "kind" | "content">[]): string | null {
  const outcomes = steps.filter(
    ({ kind, content }) => kind === "activity" && / (completed|failed|denied)\b/.test(content),
  );
  const last = outcomes.slice(-REPEATS).map(({ content }) => content);
  const [first] = last;
  const isStuck =
    last.length === REPEATS && !first?.includes(" completed") && last.every((content) => content === first);
  return isStuck ? `the same step went wrong ${REPEATS} times in a row: ${first}.` : null;
}
