import type { RuntimeNoticeAction } from "../notices/runtime-notice.ts";
import type { App } from "./create-app.ts";
import { navigate } from "./navigation.ts";

const SECTIONS = { "open-status": "settings-status", "open-settings": "settings-form" } as const;

/** Leads to what a notice speaks of, unfolded. */
export function openSettings(app: App, { kind }: Pick<RuntimeNoticeAction, "kind">): void {
  navigate(app, "settings");
  // The page stands there with the next frame.
  requestAnimationFrame(() => {
    const section = document.getElementById(SECTIONS[kind]);
    for (const fold of [section?.closest("details"), section?.querySelector("details")]) fold?.setAttribute("open", "");
    section?.scrollIntoView({ block: "center" });
  });
}
