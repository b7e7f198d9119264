import type { Store } from "../storage/store.ts";

/** Announced with every change that a runner may wait for: a queued job, a stop, a free seat, a word for an agent. */
export const WORK = "work";

/** Counted in the database, so that a change between two waits, or during a restart, is never missed. */
export function noteWorkChange(store: Store): void {
  store.run("UPDATE work_changes SET count = count + 1");
  store.announce(WORK);
}

export function workCursor(store: Store): string {
  const changes = store.get<{ epoch: string; count: number }>("SELECT epoch, count FROM work_changes");
  return `v1.${changes?.epoch}.${changes?.count}`;
}
