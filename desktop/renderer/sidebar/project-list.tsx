/*
 * Lists chats under their projects, or as one flat list, and lets the keyboard move, fold and
 * start sessions in it. Which projects are folded follows from the active chat plus the operator's
 * own choices, held in memory in `ProjectList`. A single key handler on the container serves all
 * rows, finding its way through the class names and data attributes of the rendered buttons.
 * Renaming one of those in a row or a head breaks the keys.
 */
import { type KeyboardEvent, useState } from "react";
import { Button } from "../controls/button.tsx";
import { cn } from "../controls/cn.ts";
import { ChevronGlyph, IconPlus } from "../controls/icons.tsx";
import { countOf } from "../count-of.ts";
import { foldJobStatus, paintJobStatus } from "../jobs/job-status.ts";
import { shortcutKey } from "../navigation/shortcut-catalog.ts";
import { openShortcutSheet } from "../navigation/shortcut-sheet.tsx";
import type { ProjectGroup } from "./rail-groups.ts";
import { type RailRow, railRowStatus, type SeenStates } from "./rail-rows.ts";
import { SessionRow } from "./session-row.tsx";
import type { SidebarActions } from "./sidebar.tsx";

export interface ProjectListProps {
  groups: readonly ProjectGroup[];
  /** One list without projects. */
  flat: boolean;
  seen: SeenStates;
  activeChatId: string | null;
  actions: SidebarActions;
  onOpen: (row: RailRow) => void;
}

export function ProjectList({ groups, flat, seen, activeChatId, actions, onOpen }: ProjectListProps) {
  // Holds only explicit choices. A project without an entry is open while it is the active one and
  // folded otherwise.
  const [folds, setFolds] = useState<Readonly<Record<string, boolean>>>({});
  // Without a listed active chat the first project counts as active, so one project starts open;
  // with no groups at all this is undefined.
  const activeKey = (groups.find(({ rows }) => rows.some(({ id }) => id === activeChatId)) ?? groups[0])?.key;

  // Showing a chat opens its project, also when the operator had closed that.
  const [openedFor, setOpenedFor] = useState(activeKey);
  // Setting state during render makes React render again at once, before the old fold is painted.
  // The comparison ends the loop, as the second pass finds both keys equal.
  if (openedFor !== activeKey) {
    setOpenedFor(activeKey);
    // Only an explicit fold has to be undone; a project without an entry opens by itself on
    // becoming active.
    if (activeKey !== undefined && folds[activeKey]) setFolds({ ...folds, [activeKey]: false });
  }

  // The flat list has no heads to unfold it with, so it must never count as folded.
  const isFolded = (key: string) => !flat && (folds[key] ?? key !== activeKey);
  const fold = (key: string, folded: boolean) => setFolds({ ...folds, [key]: folded });

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const target = event.target as HTMLElement;
    const group = target.closest<HTMLElement>("[data-group]");
    // Reacts only when a chat or a project toggle has the focus. Keys pressed on other buttons
    // inside the list, such as the one for a new session, keep their normal effect.
    if (!group || !target.matches(".chat-item, .project-toggle")) return;
    const key = group.dataset.group!;
    const command = event.metaKey || event.ctrlKey;
    const step = (by: 1 | -1) => {
      // Read from the page at each key press, so the step crosses project borders and skips folded
      // projects. Past either end there is no item and the focus stays. It moves the focus only
      // and opens nothing.
      const items = [...event.currentTarget.querySelectorAll<HTMLElement>(".chat-item")];
      items[items.indexOf(target) + by]?.focus();
    };
    // Returns the action instead of running it, so that the browser's default is prevented only
    // for keys that lead somewhere here.
    const actionOf = (): (() => void) | undefined => {
      if (command) {
        // Lowercased because Shift or Caps Lock would turn the letter into a capital. Other
        // combinations with Command or Control are left alone.
        if (event.key.toLowerCase() !== shortcutKey("rail.new")) return;
        // In the flat list the group's key does not name the chat's workspace, so the folder is
        // read off the focused row.
        return () => actions.newChat(flat ? target.dataset.workspace : key);
      }
      if (event.altKey) return;
      if (event.key === shortcutKey("rail.help")) return openShortcutSheet;
      if (target.matches(".chat-item")) {
        if (event.key === shortcutKey("rail.next")) return () => step(1);
        if (event.key === shortcutKey("rail.previous")) return () => step(-1);
      }
      // Without project heads there is nothing to fold.
      if (flat) return;
      if (event.key === shortcutKey("rail.expand")) return () => fold(key, false);
      if (event.key === shortcutKey("rail.collapse")) {
        return () => {
          fold(key, true);
          // Folding removes the rows, and with them the focused button. Moving to the toggle first
          // keeps the focus in the list, ready for the key that unfolds it.
          group.querySelector<HTMLElement>(".project-toggle")?.focus();
        };
      }
    };
    const action = actionOf();
    if (!action) return;
    event.preventDefault();
    action();
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it moves the focus among its buttons.
    <div className="project-list" onKeyDown={onKeyDown}>
      {groups.map((group) => (
        <section key={group.key} className="project-group" data-group={group.key}>
          {!flat && (
            <GroupHead
              group={group}
              seen={seen}
              folded={isFolded(group.key)}
              onFold={(folded) => fold(group.key, folded)}
              onNewChat={() => actions.newChat(group.key)}
            />
          )}
          {!isFolded(group.key) && (
            <SessionRows rows={group.rows} seen={seen} activeChatId={activeChatId} actions={actions} onOpen={onOpen} />
          )}
        </section>
      ))}
    </div>
  );
}

/** A long project starts with this many sessions. */
const FIRST_ROWS = 60;

type SessionRowsProps = Pick<ProjectListProps, "seen" | "activeChatId" | "actions" | "onOpen"> & {
  rows: readonly RailRow[];
};

function SessionRows({ rows, seen, activeChatId, actions, onOpen }: SessionRowsProps) {
  // Belongs to this mounted list, so folding and reopening a project shortens it again.
  const [all, setAll] = useState(false);
  // The active chat stays visible wherever it stands. Of 80 rows with the active one at index 70,
  // 61 are shown and the button offers 19 more.
  const shown = all ? rows : rows.filter(({ id }, index) => index < FIRST_ROWS || id === activeChatId);
  return (
    <>
      {shown.map((row) => (
        <SessionRow
          key={row.id}
          row={row}
          status={railRowStatus(row, seen)}
          active={row.id === activeChatId}
          actions={actions}
          onOpen={onOpen}
        />
      ))}
      {shown.length < rows.length && (
        <button type="button" className="project-more" onClick={() => setAll(true)}>
          Show {rows.length - shown.length} more
        </button>
      )}
    </>
  );
}

interface GroupHeadProps {
  group: ProjectGroup;
  seen: SeenStates;
  folded: boolean;
  onFold: (folded: boolean) => void;
  onNewChat: () => void;
}

function GroupHead({ group, seen, folded, onFold, onNewChat }: GroupHeadProps) {
  const { key, label, rows } = group;
  const statuses = rows.map((row) => railRowStatus(row, seen));
  // Counts sessions, not approvals: one session with three open approvals adds 1.
  const blocked = statuses.filter((status) => status === "awaiting-approval").length;
  // The colour and the glyph stand for the whole project, folded from all its sessions, so they
  // also cover rows hidden by a closed project.
  const { className, glyph } = paintJobStatus(foldJobStatus(statuses));
  const sessions = countOf(rows.length, "session");
  const gates = blocked > 0 ? `, ${blocked} blocked at a gate` : "";
  return (
    <div className={cn("project-head", className)}>
      <button
        type="button"
        className="project-toggle"
        aria-expanded={!folded}
        aria-label={`${label} — ${sessions}${gates}`}
        title={key}
        onClick={() => onFold(!folded)}
      >
        <ChevronGlyph size={12} />
        <span className="project-name">{label}</span>
        {blocked > 0 && (
          <span className="project-blocked">
            {glyph} {blocked}
          </span>
        )}
        <span className="project-count">{rows.length}</span>
      </button>
      <Button
        size="icon"
        variant="ghost"
        aria-label={`New session in ${label}`}
        title={`New session in ${label}`}
        onClick={onNewChat}
      >
        <IconPlus size={13} />
      </Button>
    </div>
  );
}
