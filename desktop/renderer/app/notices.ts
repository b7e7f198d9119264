import { reasonOf } from "../reason-of.ts";
import { readStored, writeStored } from "../storage.ts";
import type { App } from "./create-app.ts";

/** Shows a line for as long as it takes to read it; one that ends with "…" stays until the next. */
export function showNotice({ state }: App, place: "notice" | "sidebarNotice", text: string): void {
  const notice = { text };
  state.set({ [place]: notice });
  const lifetime = noticeExpiryMs(text);
  if (lifetime === null) return;
  setTimeout(() => {
    if (state.get()[place] === notice) state.set({ [place]: null });
  }, lifetime);
}

export function noticeExpiryMs(text: string): number | null {
  if (text.endsWith("…")) return null;
  return /failed|could not/i.test(text) ? 12_000 : 5000;
}

/** For changes that have no place of their own to show why they failed. */
export async function showFailure(app: App, change: Promise<unknown>, sentence: string): Promise<void> {
  await change.catch((error) => showNotice(app, "notice", `${sentence}: ${reasonOf(error, "no reason was given")}`));
}

/** A standing fact of the machine, which a person puts away once for all starts. */
const STANDING_NOTICE = "runner-unsandboxed";
const PUT_AWAY_KEY = "zova.isolationNoticeFolded";

export function readFoldedNotices(): string[] {
  return readStored(PUT_AWAY_KEY) === "1" ? [STANDING_NOTICE] : [];
}

/** Folds a runtime notice into the status bar, or brings it back. */
export function foldNotice({ state }: App, id: string, folded: boolean): void {
  const others = state.get().foldedNoticeIds.filter((one) => one !== id);
  state.set({ foldedNoticeIds: folded ? [...others, id] : others });
  if (id === STANDING_NOTICE) writeStored(PUT_AWAY_KEY, folded ? "1" : "0");
}
