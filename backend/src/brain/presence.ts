const PRESENT_FOR_MS = 60_000;

let lastSeen = Number.NEGATIVE_INFINITY;

export function notePresence(): void {
  lastSeen = performance.now();
}

/** Whether the operator was at a window of ZOVA within the last minute. */
export function isHumanPresent(): boolean {
  return performance.now() - lastSeen < PRESENT_FOR_MS;
}
