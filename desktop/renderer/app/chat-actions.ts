/*
 * Carries out the operator's commands on chats and running jobs. An action calls the bridge, puts
 * its progress or failure into the store as text, and ticks the poll so that the desktop's lists
 * catch up. Renaming is the exception: its rejection goes on to the caller, who has to show it.
 */
import { isActiveJob } from "../jobs/job-status.ts";
import { reasonOf } from "../reason-of.ts";
import { type AppState, visibleChats } from "./app-state.ts";
import { type App, applied } from "./create-app.ts";
import { showChat } from "./navigation.ts";
import { showNotice } from "./notices.ts";

const NO_BRAIN = "control plane unavailable";
/** By then the desktop lists a new chat, or it isn't coming. */
const NEW_CHAT_MS = 10_000;

/** Without a folder the operator picks one. */
export async function startChat(app: App, folder?: string): Promise<void> {
  const { zova, state, poll } = app;
  try {
    // An empty folder asks the operator as well. Closing the picker without a choice ends here,
    // with no notice.
    const workspacePath = folder || (await zova.pickFolder());
    if (!workspacePath) return;
    const chat = await zova.createChat({ workspacePath });
    state.set({ newChat: chat });
    setTimeout(() => {
      // Compares the object itself, so an older timer can't clear a newer chat. With A created at
      // 0 s and B at 6 s, A's timer at 10 s finds B and leaves it; B's own goes off at 16 s.
      if (state.get().newChat === chat) state.set({ newChat: null });
    }, NEW_CHAT_MS);
    showChat(app, chat.id);
    await poll.tick();
  } catch (error) {
    showNotice(app, "notice", `The new chat could not be started: ${reasonOf(error, NO_BRAIN)}`);
  }
}

export async function renameChat(app: App, chatId: string, title: string): Promise<void> {
  await applied(app, app.zova.updateChat({ chatId, title }));
}

/** The chat leaves the lists at once, and comes back when the brain refuses. */
export async function archiveChat(app: App, chatId: string): Promise<void> {
  const { zova, state, poll } = app;
  const { chatId: shown, archivingChatIds } = state.get();
  // Chosen before the chat is marked as archiving. It is undefined when no other chat is visible,
  // and then the view stays where it is.
  const next = visibleChats(state.get()).find(({ id }) => id !== chatId);
  state.set({ archiveError: null, archivingChatIds: [...archivingChatIds, chatId] });
  if (chatId === shown && next) showChat(app, next.id);
  try {
    await zova.archiveChat(chatId);
    const { desktop, newChat } = state.get();
    // Tabs close only once the brain has agreed, so a refusal leaves them open. The state is read
    // again because polls may have changed the jobs during the wait.
    for (const job of desktop?.dispatchJobs ?? []) if (job.chatId === chatId) poll.closeTab(job.id);
    if (newChat?.id === chatId) state.set({ newChat: null });
  } catch (error) {
    const archiveError = reasonOf(error, `Could not archive that chat: ${NO_BRAIN}`);
    // Filters the present list rather than the one from the start, or a second archiving begun
    // meanwhile would lose its mark.
    state.set({ archiveError, archivingChatIds: state.get().archivingChatIds.filter((id) => id !== chatId) });
    // Unless the operator has gone on to another one meanwhile.
    if (chatId === shown && state.get().chatId === next?.id) showChat(app, chatId);
  }
  await poll.tick();
}

export async function stopChat(app: App, chatId: string): Promise<void> {
  const { zova, state, poll } = app;
  state.set({ stoppingChatId: chatId });
  showNotice(app, "sidebarNotice", "Stopping this chat's jobs…");
  try {
    const { summary } = await zova.cancelChat(chatId);
    showNotice(app, "sidebarNotice", summary);
  } catch (error) {
    showNotice(app, "sidebarNotice", `Could not stop this chat: ${reasonOf(error, NO_BRAIN)}`);
  }
  state.set({ stoppingChatId: null });
  await poll.tick();
}

/**
 * A conversation that is still sending counts too, since its job may not be listed yet.
 */
export function isAnythingRunning({ desktop, conversations }: AppState): boolean {
  return Object.values(conversations).some(({ sending }) => sending) || !!desktop?.dispatchJobs.some(isActiveJob);
}

export async function stopEverything(app: App): Promise<void> {
  showNotice(app, "notice", "Stopping every active task…");
  try {
    showNotice(app, "notice", stopSummary(await app.zova.stopAll()));
  } catch (error) {
    showNotice(app, "notice", `Stop all failed: ${reasonOf(error, NO_BRAIN)}`);
  }
  await app.poll.tick();
}

/**
 * With 3 requested, 2 stopped and one failed id it reads "Stopped 2/3; 1 task could not be
 * stopped." With no failures and one stopped it reads "Stopped 1 active task."
 */
export function stopSummary(result: { requested: number; stopped: number; failedJobIds: readonly string[] }): string {
  const tasks = (count: number) => (count === 1 ? "task" : "tasks");
  const { requested, stopped } = result;
  const failed = result.failedJobIds.length;
  if (failed === 0) return `Stopped ${stopped} active ${tasks(stopped)}.`;
  return `Stopped ${stopped}/${requested}; ${failed} ${tasks(failed)} could not be stopped.`;
}
