import type { Chat } from "@zova/contracts/chat/chat";
import { type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from "react";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { keepUnchanged } from "../keep-unchanged.ts";
import type { RailCardCandidate } from "../notices/arbitrate-card.ts";
import { RailCard } from "../notices/rail-card.tsx";
import { ArchivedGroup } from "./archived-group.tsx";
import { ICON_RAIL_WIDTH } from "./panel-width.ts";
import { ProjectGlyphs } from "./project-glyphs.tsx";
import { ProjectList } from "./project-list.tsx";
import { groupByWorkspace, orderByNeed, type ProjectGroup } from "./rail-groups.ts";
import { readRailPreferences, writeRailPreferences } from "./rail-preferences.ts";
import { type RailRow, railRows } from "./rail-rows.ts";
import { SessionHoverCardRail } from "./session-hover-card.tsx";
import { SessionsHead } from "./sessions-head.tsx";
import "./sidebar.css";

/** What the rows can do; the same functions for as long as the window lives. */
export interface SidebarActions {
  selectChat: (chatId: string) => void;
  archiveChat: (chatId: string) => void;
  /** Without a folder the operator picks one. */
  newChat: (folder?: string) => void;
  openJob: (jobId: string) => void;
}

export interface SidebarProps {
  state: DesktopState;
  chats: readonly Chat[];
  activeChatId: string | null;
  width: number;
  onExpand: () => void;
  actions: SidebarActions;
  notices: readonly RailCardCandidate[];
  /** The places of the window, above the sessions. */
  navigation: ReactNode;
}

/** The sessions, by project or by how much they need the operator. */
export function Sidebar({ state, chats, activeChatId, width, onExpand, actions, notices, navigation }: SidebarProps) {
  const rows = useRailRows(state, chats);
  const [preferences, setPreferences] = useState(readRailPreferences);
  const { mode, seen } = preferences;
  useEffect(() => writeRailPreferences(preferences), [preferences]);

  const acknowledge = useCallback(({ id, stateChangedAt }: RailRow) => {
    setPreferences((before) =>
      before.seen[id] === stateChangedAt ? before : { ...before, seen: { ...before.seen, [id]: stateChangedAt } },
    );
  }, []);
  const open = useCallback(
    (row: RailRow) => {
      acknowledge(row);
      actions.selectChat(row.id);
    },
    [acknowledge, actions],
  );
  // Once for each time that a chat is shown: what finishes meanwhile still reads "Done".
  const active = rows.find(({ id }) => id === activeChatId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the chat counts, not its changes.
  useEffect(() => {
    if (active) acknowledge(active);
  }, [active?.id]);

  const folded = width === ICON_RAIL_WIDTH;
  const byNeed = mode === "needs-me-first" && !folded;
  const groups = useMemo(
    (): ProjectGroup[] =>
      byNeed ? [{ key: "", label: "Sessions", rows: orderByNeed(rows, seen) }] : groupByWorkspace(rows),
    [rows, seen, byNeed],
  );

  return (
    <SessionHoverCardRail disabled={folded} state={state}>
      <aside className="sidebar" aria-label="Sessions" data-folded={folded || undefined} style={{ width }}>
        {navigation}
        {folded ? (
          <ProjectGlyphs
            groups={groups}
            seen={seen}
            activeChatId={activeChatId}
            onOpen={(row) => {
              onExpand();
              open(row);
            }}
          />
        ) : (
          <div className="sidebar-scroll">
            <SessionsHead
              mode={mode}
              onMode={(next) => setPreferences({ mode: next, seen })}
              onNewChat={() => actions.newChat()}
            />
            {rows.length === 0 && <p className="sidebar-empty">No sessions yet.</p>}
            <ProjectList
              groups={groups}
              flat={byNeed}
              seen={seen}
              activeChatId={activeChatId}
              actions={actions}
              onOpen={open}
            />
            <ArchivedGroup chats={state.archivedChats} />
          </div>
        )}
        <div className="sidebar-notice">
          <RailCard host compact={folded} onExpand={onExpand} candidates={notices} />
        </div>
      </aside>
    </SessionHoverCardRail>
  );
}

/** A row stays the same object while its chat is as it was, so that only changed rows are drawn again. */
function useRailRows(state: DesktopState, chats: readonly Chat[]): readonly RailRow[] {
  const known = useRef<readonly RailRow[]>([]);
  return useMemo(() => {
    known.current = keepUnchanged(known.current, railRows(state, chats));
    return known.current;
  }, [state, chats]);
}
