import type { Writable } from "node:stream";

/** Nobody may read what the runner says any more: that must not end it. Answers a function that removes the guards. */
export function guardRunnerOutput(...streams: Writable[]): () => void {
  const ignore = () => {};
  for (const stream of streams) stream.on("error", ignore);
  return () => {
    for (const stream of streams) stream.off("error", ignore);
  };
}
