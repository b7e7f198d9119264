/*
 * Builds the whole window from the desktop state it is given and from what the app state says is
 * open. The sidebar notices are gathered here, above both of their places: the sessions pane takes
 * them while the sidebar is open, a fallback card while it is closed. A closed sidebar is hidden
 * through Activity and not unmounted, so it keeps its local state, while its effects are undone
 * until it shows again. The approval dialog and the command host are mounted and unmounted with
 * the state that asks for them.
 */
import { Activity } from "react";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { cn } from "../controls/cn.ts";
import { ShortcutSheet } from "../navigation/shortcut-sheet.tsx";
import { RailCard } from "../notices/rail-card.tsx";
import { useDeskTheme } from "../theme/use-desk-theme.ts";
import { ApprovalHost } from "./approval-host.tsx";
import { CentreNotices } from "./centre-notices.tsx";
import { CommandHost } from "./command-host.tsx";
import { Footer } from "./footer.tsx";
import { OnboardingHost } from "./onboarding-host.tsx";
import { SessionsPane } from "./sessions-pane.tsx";
import { TitleBar } from "./title-bar.tsx";
import { useApp, useAppState } from "./use-app.ts";
import { useSidebarNotices } from "./use-sidebar-notices.tsx";
import { useWindowKeys } from "./window-keys.ts";
import { Workspace } from "./workspace.tsx";

/** The window at work: title bar, sessions, workspace and status, with the dialogs over them. */
export function DeskFrame({ desktop }: { desktop: DesktopState }) {
  const sidebarOpen = useAppState((state) => state.sidebarOpen);
  const paletteOpen = useAppState((state) => state.paletteOpen);
  // This id is also the key of the approval dialog. Going straight from one approval to another
  // therefore mounts a new dialog, and nothing typed or opened for the first carries over to the
  // second.
  const approvalId = useAppState((state) => state.focusedApprovalId);
  const notices = useSidebarNotices();
  // A missing theme counts as not light: the class desk-light needs an explicit "light".
  const light = useDeskTheme()?.deskTheme === "light";
  useWindowKeys(useApp());
  return (
    <div className={cn("app quiet", light && "desk-light", !sidebarOpen && "sidebar-hidden")}>
      <TitleBar />
      <div className="desk">
        <Activity mode={sidebarOpen ? "visible" : "hidden"}>
          <SessionsPane desktop={desktop} notices={notices} />
        </Activity>
        <main className="centre">
          <CentreNotices desktop={desktop} />
          <Workspace />
        </main>
        {!sidebarOpen && (
          <div className="rail-card-fallback">
            <RailCard host candidates={notices} />
          </div>
        )}
      </div>
      <Footer desktop={desktop} />
      <OnboardingHost desktop={desktop} />
      {approvalId && <ApprovalHost key={approvalId} approvalId={approvalId} desktop={desktop} />}
      {paletteOpen && <CommandHost />}
      <ShortcutSheet />
    </div>
  );
}
