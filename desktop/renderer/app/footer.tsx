/*
 * Joins the status bar to the app. The folded notices are worked out from the desktop state and
 * the folded ids, and what is pressed in the bar becomes a navigation or a change of those ids.
 * Restoring a notice takes its id out of the shared list, and the next render then leaves it out
 * of the bar.
 */
import { useMemo } from "react";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { StatusBar } from "../health/status-bar.tsx";
import { navigate } from "./navigation.ts";
import { foldNotice } from "./notices.ts";
import { openSettings } from "./open-settings.ts";
import { runtimeNotices } from "./runtime-notices.ts";
import { useApp, useAppState } from "./use-app.ts";

/** The status bar, which keeps the notices that were folded away. */
export function Footer({ desktop }: { desktop: DesktopState }) {
  const app = useApp();
  const folded = useAppState((state) => state.foldedNoticeIds);
  // The ids are matched against the notices that hold right now. A folded notice whose cause has
  // passed disappears from the bar, but its id stays in the list, so it comes back folded if the
  // cause returns.
  const notices = useMemo(() => runtimeNotices(desktop).filter(({ id }) => folded.includes(id)), [desktop, folded]);
  return (
    <StatusBar
      state={desktop}
      collapsedNotices={notices}
      onOpenControl={() => navigate(app, "control")}
      onOpenSettings={() => openSettings(app, { kind: "open-status" })}
      onNoticeAction={(action) => openSettings(app, action)}
      onRestoreNotice={(id) => foldNotice(app, id, false)}
    />
  );
}
