/*
 * Joins the sidebar, its rail of places and its splitter to the app state. The width comes from
 * one hook and goes three ways: to the sidebar, to the splitter and to a CSS property that other
 * parts of the window can read. Chats and actions are memoized, so a render caused by something
 * else passes the same objects on. What is pressed in the list or the rail goes back through the
 * shared navigation and chat actions.
 */
import { useLayoutEffect, useMemo } from "react";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { FLEET_VENDORS } from "../../shared/fleet.ts";
import { Splitter } from "../controls/splitter.tsx";
import { waitingDecisions } from "../decisions/waiting-decisions.ts";
import { isActiveJob } from "../jobs/job-status.ts";
import { IconRail } from "../navigation/icon-rail.tsx";
import type { RailCardCandidate } from "../notices/arbitrate-card.ts";
import {
  ICON_RAIL_WIDTH,
  SIDEBAR_DEFAULT_WIDTH,
  SIDEBAR_MAX_WIDTH,
  SIDEBAR_MIN_WIDTH,
} from "../sidebar/panel-width.ts";
import { Sidebar, type SidebarActions } from "../sidebar/sidebar.tsx";
import { useSidebarWidth } from "../sidebar/use-panel-width.ts";
import { visibleChats } from "./app-state.ts";
import { archiveChat, startChat } from "./chat-actions.ts";
import { navigate, openJob, panelOfTab, showChat } from "./navigation.ts";
import { useApp, useAppState } from "./use-app.ts";

/**
 * Kept outside the component so that the hook is given the same object with each render. The
 * splitter has its own lower end, the width of the icon rail, and shares just the upper one.
 */
const LIMITS = { min: SIDEBAR_MIN_WIDTH, max: SIDEBAR_MAX_WIDTH };

/** The sidebar with the places of the window, and the splitter beside it. */
export function SessionsPane({ desktop, notices }: { desktop: DesktopState; notices: readonly RailCardCandidate[] }) {
  const app = useApp();
  const chatId = useAppState((state) => state.chatId);
  const newChat = useAppState((state) => state.newChat);
  const archivingChatIds = useAppState((state) => state.archivingChatIds);
  const { width, expand, setWidth, splitterEvents } = useSidebarWidth(SIDEBAR_DEFAULT_WIDTH, LIMITS);
  // A layout effect runs before the browser paints, so whatever reads the property moves together
  // with the sidebar and not a frame later.
  useLayoutEffect(() => {
    // The title bar's tabs begin where the workspace does.
    const { style } = document.documentElement;
    style.setProperty("--sidebar-w", `${width}px`);
    // The cleanup also runs when the frame hides this pane through Activity. The property is
    // therefore gone while the sidebar is closed, and is set again when it opens.
    return () => void style.removeProperty("--sidebar-w");
  }, [width]);
  // The list depends on more than the desktop: a new chat and the chats now being archived are
  // taken into account as well.
  const chats = useMemo(
    () => visibleChats({ desktop, newChat, archivingChatIds }),
    [desktop, newChat, archivingChatIds],
  );
  // The actions take what they need from app when they are called, so app is their one dependency
  // and new desktop states leave the object unchanged.
  const actions = useMemo(
    (): SidebarActions => ({
      selectChat: (id) => showChat(app, id),
      archiveChat: (id) => void archiveChat(app, id),
      newChat: (folder) => void startChat(app, folder),
      openJob: (id) => openJob(app, id),
    }),
    [app],
  );
  return (
    <>
      <Sidebar
        state={desktop}
        chats={chats}
        activeChatId={chatId}
        width={width}
        onExpand={expand}
        actions={actions}
        notices={notices}
        navigation={<Places desktop={desktop} />}
      />
      <div className="sidebar-splitter" {...splitterEvents}>
        <Splitter
          label="Resize sidebar"
          value={width}
          min={ICON_RAIL_WIDTH}
          max={SIDEBAR_MAX_WIDTH}
          sign={1}
          onChange={setWidth}
        />
      </div>
    </>
  );
}

/**
 * Kept apart from the pane so that a change of the active tab redraws the rail without running the
 * pane's own render.
 */
function Places({ desktop }: { desktop: DesktopState }) {
  const app = useApp();
  const activeTab = useAppState((state) => state.activeTab);
  // Both kinds of decision are added up for the rail: two approvals and one question show as 3.
  const { approvals, questions } = useMemo(() => waitingDecisions(desktop), [desktop]);
  const { fleet, readiness, dispatchJobs } = desktop;
  // A chat or job tab has no panel kind, so it counts as "mission"; "panel:crew" marks "crew".
  // Until fleet and readiness are known, a vendor has a count of 0 and is not ready, and ready
  // also demands that authenticated is exactly true.
  return (
    <IconRail
      active={panelOfTab(activeTab) ?? "mission"}
      pendingDecisions={approvals.length + questions.length}
      crewActive={dispatchJobs.some(isActiveJob)}
      fleet={FLEET_VENDORS.map((vendor) => ({
        vendor,
        count: fleet?.counts[vendor] ?? 0,
        ready: readiness?.some((row) => row.vendor === vendor && row.authenticated === true) ?? false,
      }))}
      onNavigate={(target) => navigate(app, target)}
    />
  );
}
