/*
 * Moves the window between chat, panels and job tabs by writing a few shared fields: activeTab,
 * panel and chatId. One string names each kind of tab: "chat", a prefixed panel id, or else a
 * job's id, and selectTab and closeTab tell them apart in that order. Job tabs also involve the
 * poll, which is told when one opens or closes. Opening a job of another chat goes through
 * showChat first.
 */
import type { NavTarget } from "../navigation/rail-destinations.ts";
import { writeStored } from "../storage.ts";
import { workspaceTabTargetForJob } from "../workspace/subagent-tabs.ts";
import { type PanelKind, SIDEBAR_KEY } from "./app-state.ts";
import type { App } from "./create-app.ts";

/**
 * The prefix keeps panel tabs apart from job ids, which stand in activeTab without one.
 */
const PANEL = "panel:";

export function panelTabId(kind: PanelKind): string {
  return `${PANEL}${kind}`;
}

/**
 * The inverse of panelTabId: "panel:crew" gives "crew", while "chat" or a plain job id gives null.
 * The cast checks nothing, so what follows the prefix has to be a real panel kind.
 */
export function panelOfTab(tabId: string): PanelKind | null {
  return tabId.startsWith(PANEL) ? (tabId.slice(PANEL.length) as PanelKind) : null;
}

/** One panel is open at a time: the next takes its place. */
export function navigate({ state }: App, target: NavTarget): void {
  // Going to "mission" brings the conversation forward but leaves the panel field alone, so an
  // open panel keeps its place behind it.
  if (target === "mission") state.set({ activeTab: "chat" });
  else state.set({ panel: target, activeTab: panelTabId(target) });
}

/** Another chat begins with its conversation alone. */
export function showChat({ state }: App, chatId: string): void {
  // Choosing the chat that is already shown keeps its panel; another chat closes it.
  const panel = chatId === state.get().chatId ? state.get().panel : null;
  state.set({ chatId, panel, activeTab: "chat", focusedApprovalId: null });
}

export function openJob(app: App, jobId: string): void {
  const { state, poll } = app;
  const job = state.get().desktop?.dispatchJobs.find(({ id }) => id === jobId);
  if (!job) return;
  // This has to come before activeTab is set below, because showChat sets activeTab to "chat" and
  // would undo the choice.
  if (job.chatId && job.chatId !== state.get().chatId) showChat(app, job.chatId);
  const activeTab = workspaceTabTargetForJob(jobId, job);
  // A job's target may be a tab other than its own. The poll is asked to open a tab just when the
  // target is the job itself.
  if (activeTab === jobId) poll.openTab(job);
  // The Set keeps an id from being listed twice when a job is opened again.
  state.set({ activeTab, seenJobIds: [...new Set([...state.get().seenJobIds, jobId])] });
}

export function selectTab(app: App, tabId: string): void {
  if (tabId === "chat" || panelOfTab(tabId)) app.state.set({ activeTab: tabId });
  else openJob(app, tabId);
}

export function closeTab({ state, poll }: App, tabId: string): void {
  if (tabId === "chat") return;
  if (panelOfTab(tabId)) state.set({ panel: null });
  else poll.closeTab(tabId);
  // Closing a tab in the background leaves the active one in front; closing the active one falls
  // back to the chat, which cannot be closed.
  if (state.get().activeTab === tabId) state.set({ activeTab: "chat" });
  // The focus moves with the next frame, to give the window time to draw without the closed tab.
  requestAnimationFrame(focusConversation);
}

/** The focus was in what has closed. With the conversation alone there are no tabs. */
function focusConversation(): void {
  const tab = document.getElementById("workspace-tab-chat");
  (tab ?? document.querySelector<HTMLElement>("#workspace-panel-chat textarea"))?.focus();
}

export function toggleSidebar({ state }: App): void {
  const sidebarOpen = !state.get().sidebarOpen;
  state.set({ sidebarOpen });
  writeStored(SIDEBAR_KEY, sidebarOpen ? "1" : "0");
}
