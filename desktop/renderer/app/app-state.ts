import type { Chat } from "@zova/contracts/chat/chat";
import type { DesktopState } from "../../shared/desktop-state.ts";
import type { ModelResolution, VendorModelCatalog } from "../../shared/requests.ts";
import type { LiveLines } from "../chat/live-lines.ts";
import { type LiveTurnRoots, pinLiveTurnRoots } from "../chat/mission-turn-state.ts";
import { chatOfDecision } from "../decisions/waiting-decisions.ts";
import type { NavTarget } from "../navigation/rail-destinations.ts";
import { readStored } from "../storage.ts";
import type { SubagentTab } from "../workspace/subagent-tabs.ts";
import { readFoldedNotices } from "./notices.ts";

export const SIDEBAR_KEY = "zova.sidebarOpen";
export const ONBOARDED_KEY = "zova.onboarded";
export const SHOWN_CHAT_KEY = "zova.shownChat";

/** A place of the window beside the conversation. */
export type PanelKind = Exclude<NavTarget, "mission">;

/** All that the window knows and shows. */
export interface AppState {
  /** Null before the first answer. */
  desktop: DesktopState | null;
  jobTabs: readonly SubagentTab[];

  /** The chat that is shown: the chosen one, else the first. */
  chatId: string | null;
  chat: Chat | null;
  /** Created just now, while the desktop doesn't list it yet. */
  newChat: Chat | null;
  /** Hidden at once, while their agents stop. */
  archivingChatIds: readonly string[];
  conversations: Readonly<Record<string, Conversation>>;
  liveTurnRoots: LiveTurnRoots;

  /** "chat", "panel:<kind>" or a job's id. */
  activeTab: string;
  panel: PanelKind | null;
  seenJobIds: readonly string[];
  focusedApprovalId: string | null;

  sidebarOpen: boolean;
  paletteOpen: boolean;

  /** Lines above the conversation, and in the sidebar. */
  notice: Notice | null;
  sidebarNotice: Notice | null;
  archiveError: string | null;
  foldedNoticeIds: readonly string[];
  stoppingChatId: string | null;
  savingConsent: boolean;

  onboardingDismissed: boolean;
  onboardingRequested: boolean;
  firstTaskRunning: boolean;

  fleetError: string | null;
  readinessRefreshing: boolean;
  readinessRefreshError: string | null;
  /** By vendor; null when it couldn't be read, absent while nobody asked. */
  modelCatalogs: Readonly<Record<string, VendorModelCatalog | "loading" | null>>;
  modelResolutions: Readonly<Record<string, ModelResolution | "loading" | null>>;
}

export interface Notice {
  text: string;
}

/** What only this window holds of a chat. */
export interface Conversation {
  live: LiveLines;
  sending: boolean;
  /** The worker that finished while nobody coordinated. */
  idleJobId: string | null;
  /** Chosen for this chat's turns. */
  model: string | null;
}

const QUIET: Conversation = { live: [], sending: false, idleJobId: null, model: null };

export function initialAppState(): AppState {
  return {
    desktop: null,
    jobTabs: [],
    chatId: readStored(SHOWN_CHAT_KEY),
    chat: null,
    newChat: null,
    archivingChatIds: [],
    conversations: {},
    liveTurnRoots: new Map(),
    activeTab: "chat",
    panel: null,
    seenJobIds: [],
    focusedApprovalId: null,
    sidebarOpen: readStored(SIDEBAR_KEY) !== "0",
    paletteOpen: false,
    notice: null,
    sidebarNotice: null,
    archiveError: null,
    foldedNoticeIds: readFoldedNotices(),
    stoppingChatId: null,
    savingConsent: false,
    onboardingDismissed: readStored(ONBOARDED_KEY) === "1",
    onboardingRequested: false,
    firstTaskRunning: false,
    fleetError: null,
    readinessRefreshing: false,
    readinessRefreshError: null,
    modelCatalogs: {},
    modelResolutions: {},
  };
}

/** Keeps the shown chat and the live turns in step with everything else. */
export function settleAppState(next: AppState): AppState {
  if (!next.desktop) return next;
  const state = withoutArchived(next);
  const chats = visibleChats(state);
  const chatId = chatUnderReview(state) ?? state.chatId;
  const chat = chats.find(({ id }) => id === chatId) ?? chats[0] ?? null;
  const talking = Object.keys(state.conversations).filter((id) => conversationOf(state, id).live.length > 0);
  const liveTurnRoots = pinLiveTurnRoots(state.liveTurnRoots, talking, next.desktop.dispatchJobs);
  const activeTab = isTabOfChat(state, chat) ? state.activeTab : "chat";
  return { ...state, chat, chatId: chat?.id ?? null, activeTab, liveTurnRoots };
}

/** An approval is decided in its chat: the main process works on the shown one. A notification may be quicker than the list. */
function chatUnderReview({ desktop, focusedApprovalId }: AppState) {
  const approval = desktop?.approvals.find(({ id }) => id === focusedApprovalId);
  return desktop && approval && chatOfDecision(desktop, approval);
}

function isTabOfChat({ activeTab, desktop }: AppState, chat: Chat | null): boolean {
  if (activeTab === "chat" || activeTab.startsWith("panel:")) return true;
  return desktop?.dispatchJobs.some((job) => job.id === activeTab && job.chatId === chat?.id) ?? false;
}

/** The chats in the desktop's order: a new one shows before the desktop lists it, an archived one goes at once. */
export function visibleChats({
  desktop,
  newChat,
  archivingChatIds,
}: Pick<AppState, "desktop" | "newChat" | "archivingChatIds">): readonly Chat[] {
  const listed = desktop?.chats ?? [];
  const chats = newChat && !listed.some(({ id }) => id === newChat.id) ? [newChat, ...listed] : listed;
  return archivingChatIds.length === 0 ? chats : chats.filter(({ id }) => !archivingChatIds.includes(id));
}

/** An archived chat stays hidden until the desktop has dropped it from its list. */
function withoutArchived(state: AppState): AppState {
  if (state.archivingChatIds.length === 0) return state;
  const archivingChatIds = state.archivingChatIds.filter((id) => state.desktop?.chats.some((chat) => chat.id === id));
  return { ...state, archivingChatIds };
}

export function conversationOf({ conversations }: Pick<AppState, "conversations">, chatId: string): Conversation {
  return conversations[chatId] ?? QUIET;
}
