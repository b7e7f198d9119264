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

/** The reason of a failure, for the end of a sentence. */
export function reasonOf(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback;
}

/** For changes that have no place of their own to show why they failed. */
export async function showFailure(app: App, change: Promise<unknown>, sentence: string): Promise<void> {
  await change.catch((error) => showNotice(app, "notice", `${sentence}: ${reasonOf(error, "no reason was given")}`));
}
