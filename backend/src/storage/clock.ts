/** Both in milliseconds. `wall` can be set by people and time servers, `monotonic` only runs. */
export interface TimeSource {
  wall(): number;
  monotonic(): number;
}

export const systemTime: TimeSource = { wall: Date.now, monotonic: () => performance.now() };

/** Smaller steps are corrections of the same time; larger ones are another time. */
export const JUMP_MS = 60_000;

export interface Clock {
  now(): number;
  /** Takes over what the wall clock says by now. Answers how far it jumped, else 0. */
  follow(): number;
}

/**
 * Runs evenly between two looks at the wall clock, so that a deadline and the time it is compared with
 * always move together. A small step back is held until the time has caught up.
 */
export function createClock(source: TimeSource, latestSeen = 0): Clock {
  let offset = source.wall() - source.monotonic();
  let latest = latestSeen - source.wall() > JUMP_MS ? 0 : latestSeen;

  function now(): number {
    latest = Math.max(latest, Math.round(offset + source.monotonic()));
    return latest;
  }

  function follow(): number {
    const drift = source.wall() - source.monotonic() - offset;
    offset += drift;
    if (Math.abs(drift) <= JUMP_MS) return 0;
    latest = 0;
    return drift;
  }

  return { now, follow };
}
