/*
 * Draws the window's top row: the sidebar toggle, the open chat's folder, the workspace tabs, the
 * stop button and the palette opener. Each `useAppState` call picks one value from the shared
 * store, so a store change redraws the row only if one of those values differs. Clicks keep
 * nothing locally: they pass `app` to an action or set `paletteOpen`, and the new look comes back
 * through the same selectors.
 */
import { Button } from "../controls/button.tsx";
import { IconPlus, IconSearch, IconSidebar, IconStop } from "../controls/icons.tsx";
import { Tooltip } from "../controls/tooltip.tsx";
import { shortcut } from "../navigation/shortcut-catalog.ts";
import { workspaceLabel } from "../sidebar/rail-groups.ts";
import { isAnythingRunning, startChat, stopEverything } from "./chat-actions.ts";
import { toggleSidebar } from "./navigation.ts";
import { useApp, useAppState } from "./use-app.ts";
import { WorkspaceTabs } from "./workspace-tabs.tsx";
import "./title-bar.css";

export function TitleBar() {
  const app = useApp();
  const sidebarOpen = useAppState((state) => state.sidebarOpen);
  // Undefined while no chat is open; the span then stays in the row, but without text or tooltip.
  const folder = useAppState((state) => state.chat?.workspacePath);
  // The function itself is the selector, so it runs on every store change and must stay cheap.
  const working = useAppState(isAnythingRunning);
  const toggle = sidebarOpen ? "Collapse sidebar" : "Expand sidebar";
  // The assertion relies on the catalog listing at least one key for this shortcut; an empty list
  // would leave the hint blank.
  const paletteKeys = shortcut("palette.open").keys[0]!;
  return (
    <header className="titlebar" data-chrome-row="app">
      <div className="titlebar-start">
        <Tooltip label={toggle} side="bottom">
          <Button
            size="icon"
            variant="ghost"
            aria-label={toggle}
            aria-pressed={sidebarOpen}
            onClick={() => toggleSidebar(app)}
          >
            <IconSidebar size={17} />
          </Button>
        </Tooltip>
        <img src="./assets/zova-mark.svg" alt="" width={18} height={18} />
        <strong>ZOVA</strong>
        <span className="titlebar-folder" title={folder}>
          {folder && workspaceLabel(folder)}
        </span>
        {!sidebarOpen && (
          <Tooltip label="New session" side="bottom">
            <Button size="icon" variant="ghost" aria-label="New session" onClick={() => startChat(app)}>
              <IconPlus size={17} />
            </Button>
          </Tooltip>
        )}
      </div>
      <WorkspaceTabs />
      <div className="titlebar-end">
        {working && (
          <Button
            size="sm"
            variant="ghost"
            title="Stop every queued or running task"
            onClick={() => stopEverything(app)}
          >
            <IconStop size={13} />
            Stop
          </Button>
        )}
        <button
          type="button"
          className="titlebar-palette"
          title="Command palette"
          onClick={() => app.state.set({ paletteOpen: true })}
        >
          <IconSearch size={13} />
          <span>Commands</span>
          <kbd className="ui-kbd">{paletteKeys}</kbd>
        </button>
      </div>
    </header>
  );
}
