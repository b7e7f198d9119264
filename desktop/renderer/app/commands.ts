/*
 * Turns one reading of the app state and theme into palette entries, each with a label and a
 * closure that hands the work to an action. Pending approvals come first and the chats last, where
 * they are marked as search only. Labels, disabled flags and some arguments are fixed when the
 * list is built, so fresh ones need a new call.
 */
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import { decisionsOfChat } from "../decisions/waiting-decisions.ts";
import { isActiveJob } from "../jobs/job-status.ts";
import type { PaletteCommand } from "../navigation/command-palette.tsx";
import { railPaletteCommands } from "../navigation/rail-palette-commands.ts";
import { workspaceLabel } from "../sidebar/rail-groups.ts";
import type { DeskThemeState } from "../theme/use-desk-theme.ts";
import { visibleChats } from "./app-state.ts";
import { isAnythingRunning, startChat, stopChat, stopEverything } from "./chat-actions.ts";
import type { App } from "./create-app.ts";
import { approveAll, decide, reviewApproval } from "./decision-actions.ts";
import { navigate, showChat, toggleSidebar } from "./navigation.ts";
import { showFailure } from "./notices.ts";

/** All that the palette offers, as things stand. */
export function paletteCommands(app: App, theme: DeskThemeState): PaletteCommand[] {
  const state = app.state.get();
  const { desktop, chat } = state;
  const consent = desktop?.consentAll?.enabled === true;
  // Falsy without an open chat as well as without an active job in it, so either one disables the
  // stop entry.
  const works = chat && desktop?.dispatchJobs.some((job) => job.chatId === chat.id && isActiveJob(job));
  // Approvals are offered only while the desktop is online; otherwise their part of the list is
  // empty.
  return [
    ...approvalCommands(app, desktop?.online ? decisionsOfChat(desktop, state.chatId).approvals : []),
    { id: "newchat", label: "New chat", run: () => void startChat(app) },
    ...railPaletteCommands((target) => navigate(app, target), chat !== null),
    {
      id: "cancelchat",
      label: "Stop this chat's tasks",
      disabled: !works || state.stoppingChatId !== null,
      // The assertion rests on the disabled flag above: with no chat, `works` is falsy and the
      // entry is disabled.
      run: () => void stopChat(app, chat!.id),
    },
    {
      id: "stopall",
      label: "Stop all tasks",
      disabled: !isAnythingRunning(state),
      run: () => void stopEverything(app),
    },
    {
      id: "fullauto",
      label: `Turn auto-approve ${consent ? "off" : "on"}`,
      disabled: !desktop?.online,
      // Sends the opposite of the consent read at build time, which is what the label promised:
      // "Turn auto-approve off" sends false, even if it was switched elsewhere meanwhile.
      run: () => void approveAll(app, !consent),
    },
    {
      id: "toggle-desk-theme",
      label: `Switch to ${theme.deskTheme === "light" ? "dark" : "light"} desk`,
      run: theme.toggleDeskTheme,
    },
    { id: "sidebar", label: state.sidebarOpen ? "Collapse sidebar" : "Expand sidebar", run: () => toggleSidebar(app) },
    { id: "quit-and-stop", label: "Quit and stop ZOVA…", run: () => void app.zova.quitAndStop() },
    ...visibleChats(state).map(({ id, title, workspacePath }) => ({
      id: `chat:${id}`,
      label: title,
      hint: workspaceLabel(workspacePath),
      searchOnly: true,
      run: () => showChat(app, id),
    })),
  ];
}

/** A decision without a look at it is offered only where there is just one. */
function approvalCommands(app: App, approvals: readonly ApprovalRecord[]): PaletteCommand[] {
  // No approval gives no entries, and a single one gives review, approve and reject. Three give
  // one entry, "Review pending approvals (3)", which opens the first of them.
  const [first, ...more] = approvals;
  if (!first) return [];
  const review = {
    id: "review",
    label: more.length > 0 ? `Review pending approvals (${approvals.length})` : "Review pending approval",
    run: () => reviewApproval(app, first.id),
  };
  if (more.length > 0) return [review];
  // Returns a function, so nothing is decided while the list is being built. A rejection from
  // decide, such as a refused merge, goes to showFailure.
  const take = (status: "approved" | "rejected") => () =>
    void showFailure(app, decide(app, first, status), "The decision was not taken");
  return [
    review,
    { id: "approve", label: "Approve pending action", run: take("approved") },
    { id: "reject", label: "Reject pending action", run: take("rejected") },
  ];
}
