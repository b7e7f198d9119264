/*
 * Fills the middle of the window according to `activeTab`: the chat, the open panel, or else the
 * job whose id the tab carries. Recently shown chats and the panel stay mounted inside `Activity`,
 * so they keep their state while hidden. A job screen is mounted only while its tab is active and
 * starts afresh when another is chosen.
 */
import { compareCodeUnits } from "@zova/contracts/base/canonical-json";
import type { Chat } from "@zova/contracts/chat/chat";
import { Activity, type ReactNode, useState } from "react";
import { Button } from "../controls/button.tsx";
import { IconPlus } from "../controls/icons.tsx";
import { destinationLabel } from "../navigation/rail-destinations.ts";
import { startChat } from "./chat-actions.ts";
import { ChatScreen } from "./chat-screen.tsx";
import { JobScreen } from "./job-screen.tsx";
import { panelTabId } from "./navigation.ts";
import { PanelScreen } from "./panel-screens.tsx";
import { useApp, useAppState } from "./use-app.ts";
import "./workspace.css";

/** The middle of the window: the conversation, a panel, or an agent at work. */
export function Workspace() {
  const chat = useAppState((state) => state.chat);
  const activeTab = useAppState((state) => state.activeTab);
  const chats = useRecentChats(chat);
  const panel = useAppState((state) => state.panel);
  const panelTab = panel && panelTabId(panel);
  return (
    <>
      {chats.map((one) => {
        // Only the current chat gets the tab id "chat", so that no two panels share an element id.
        // A hidden `Activity` keeps state but stops effects, whereas the `hidden` attribute lets
        // the current chat's effects run on.
        const current = one.id === chat?.id;
        return (
          // Behind another tab the chat only hides: its queue goes on.
          <Activity key={one.id} mode={current ? "visible" : "hidden"}>
            <TabPanel tabId={current ? "chat" : undefined} label="Mission chat" hidden={activeTab !== "chat"}>
              <ChatScreen chat={one} />
            </TabPanel>
          </Activity>
        );
      })}
      {!chat && activeTab === "chat" && <NoChat />}
      {panelTab && (
        <Activity key={panel} mode={activeTab === panelTab ? "visible" : "hidden"}>
          <TabPanel tabId={panelTab} label={destinationLabel(panel)}>
            <div className="workspace-page">
              <PanelScreen kind={panel} />
            </div>
          </TabPanel>
        </Activity>
      )}
      {activeTab !== "chat" && activeTab !== panelTab && (
        <TabPanel key={activeTab} tabId={activeTab} label="Agent">
          <JobScreen jobId={activeTab} />
        </TabPanel>
      )}
    </>
  );
}

interface TabPanelProps {
  tabId?: string;
  label: string;
  hidden?: boolean;
  children: ReactNode;
}

function TabPanel({ tabId, label, hidden, children }: TabPanelProps) {
  const id = tabId && `workspace-panel-${tabId}`;
  return (
    <div className="workspace-panel" role="tabpanel" id={id} aria-label={label} hidden={hidden}>
      {children}
    </div>
  );
}

/** How many conversations stay as they were left, with their drafts and queues. */
const KEPT_CHATS = 6;

function useRecentChats(current: Chat | null): readonly Chat[] {
  const [recent, setRecent] = useState<readonly Chat[]>([]);
  // Setting state during render makes React render again at once, and the check ends it there
  // because `current` is now last. It compares objects, not ids, so a newer object for the same
  // chat replaces the old one.
  if (current && recent.at(-1) !== current) {
    // The chat shown last stands at the end. From a, b, c, d, e, f, choosing b gives a, c, d, e,
    // f, b; opening g then drops a, whose screen unmounts and loses its local state.
    setRecent([...recent.filter(({ id }) => id !== current.id), current].slice(-KEPT_CHATS));
  }
  // In an order of their own, so that none moves on the page when another is shown.
  return recent.toSorted((a, b) => compareCodeUnits(a.id, b.id));
}

function NoChat() {
  const app = useApp();
  const online = useAppState(({ desktop }) => desktop?.online);
  // A missing desktop state counts as offline, so the invitation appears only once `online` is
  // true.
  if (!online) return null;
  return (
    <div className="workspace-empty">
      <img src="./assets/zova-mark.svg" alt="" width={44} height={44} />
      <p>Pick a chat or start a new one.</p>
      <Button variant="default" onClick={() => startChat(app)}>
        <IconPlus size={15} />
        New chat
      </Button>
    </div>
  );
}
