import type { PushEvents, TurnResult } from "../../shared/requests.ts";
import { concise } from "../chat/chat-transcript.ts";
import { appendLiveAssistant, appendLiveStatus, failureLines } from "../chat/live-lines.ts";
import { deriveMissionTurnState, type MissionTurnState } from "../chat/mission-turn-state.ts";
import { parseModelCommand, resolveModelChange } from "../chat/model-command.ts";
import { reasonOf } from "../reason-of.ts";
import { type AppState, type Conversation, conversationOf } from "./app-state.ts";
import { renameChat } from "./chat-actions.ts";
import type { App } from "./create-app.ts";
import { crewOf } from "./crew-actions.ts";

/** Answers whether the message is on its way; the conversation says why not. */
export async function sendMessage(app: App, chatId: string, text: string): Promise<boolean> {
  const model = parseModelCommand(text);
  if (model !== null) {
    chooseModel(app, chatId, model);
    return true;
  }
  // What the new turn says starts with the message itself.
  const liveTurnRoots = new Map([...app.state.get().liveTurnRoots].filter(([id]) => id !== chatId));
  app.state.set({ liveTurnRoots });
  changeConversation(app, chatId, () => ({ live: [{ role: "user", text }] }));
  const chosen = conversationOf(app.state.get(), chatId).model;
  return runTurn(app, chatId, "turn failed", () => {
    nameChat(app, chatId, text);
    return app.zova.sendMessage({ chatId, message: text, ...(chosen && { model: chosen }) });
  });
}

/** As the brain calls a chat that nobody has named. */
const UNNAMED = "New chat";
const TITLE_LENGTH = 60;

/** A chat is called after its first message until the operator names it. */
function nameChat(app: App, chatId: string, text: string): void {
  const { chat } = app.state.get();
  if (chat?.id !== chatId || chat.title !== UNNAMED) return;
  renameChat(app, chatId, concise(text, TITLE_LENGTH)).catch(() => {}); // The next message tries again.
}

export function continueOrchestration(app: App, chatId: string, jobId: string): Promise<boolean> {
  return runTurn(app, chatId, "continue failed", () => app.zova.continueOrchestration({ chatId, jobId }));
}

async function runTurn(app: App, chatId: string, failure: string, ask: () => Promise<TurnResult>): Promise<boolean> {
  changeConversation(app, chatId, () => ({ sending: true, idleJobId: null }));
  let started = false;
  try {
    await whenOnline(app);
    const answer = await ask();
    started = answer.ok;
    if (!answer.ok) say(app, chatId, `✗ ${answer.error || failure}`);
  } catch (error) {
    say(app, chatId, `✗ ${reasonOf(error, "Could not reach the desktop agent runtime.")}`);
  }
  changeConversation(app, chatId, () => ({ sending: false }));
  void app.poll.tick();
  return started;
}

/** What is sent during an outage of the brain waits for its end. */
const whenOnline = (app: App) => until(app, ({ desktop }) => desktop?.online || undefined);

/** The first answer that the window's state gives, now or later. */
function until<Answer>({ state }: App, answerOf: (state: AppState) => Answer | undefined): Promise<Answer> {
  return new Promise((resolve) => {
    const look = () => {
      const answer = answerOf(state.get());
      if (answer === undefined) return;
      stopLooking();
      resolve(answer);
    };
    const stopLooking = state.subscribe(look);
    look();
  });
}

/** Speaks into the running turn. */
export async function steerTurn(app: App, chatId: string, rootJobId: string, text: string): Promise<boolean> {
  await app.zova.steerDispatch(rootJobId, text);
  // The stream tells of it only once the agent reads it. A turn without live lines is shown from the stream.
  changeConversation(app, chatId, ({ live }) => ({ live: live.length > 0 ? [...live, { role: "user", text }] : live }));
  void app.poll.tick();
  return true;
}

/** A turn that has no job yet is stopped as soon as it has one. */
export async function stopTurn(app: App, chatId: string): Promise<boolean> {
  const rootJobId = await until(app, (state) => {
    const { activeRoot, running } = turnOf(state, chatId);
    return activeRoot?.id ?? (running ? undefined : null);
  });
  if (!rootJobId) return false;
  let stopped = false;
  try {
    await app.zova.interruptDispatch(rootJobId);
    stopped = true;
    say(app, chatId, "Stopping this mission turn…");
  } catch (error) {
    say(app, chatId, `✗ ${reasonOf(error, "Could not stop this mission turn.")}`);
  }
  void app.poll.tick();
  return stopped;
}

function turnOf(state: AppState, chatId: string): MissionTurnState {
  const jobs = state.desktop?.dispatchJobs.filter((job) => job.chatId === chatId) ?? [];
  return deriveMissionTurnState(jobs, conversationOf(state, chatId).sending);
}

/** The stream holds the turn now; only what it will never hold stays. */
export function settleLiveLines(app: App, chatId: string): void {
  changeConversation(app, chatId, ({ live }) => ({ live: failureLines(live) }));
}

/** An empty model gives the choice back to the vendor. */
export function chooseModel(app: App, chatId: string, model: string | null): void {
  const change = resolveModelChange(model, crewOf(app.state.get()).orchestratorVendor);
  if (change.kind !== "reject") {
    changeConversation(app, chatId, () => ({ model: change.kind === "set" ? change.model : null }));
  }
  say(app, chatId, change.note);
}

/** What the main process tells of running turns, also of chats that aren't shown. */
export function hearAssistant(app: App, { chatId, text, mode }: PushEvents["zova:assistant"]): void {
  changeConversation(app, chatId, ({ live }) => ({ live: appendLiveAssistant(live, text, mode) }));
}

export function hearStatus(app: App, { chatId, line, detail }: PushEvents["zova:status"]): void {
  changeConversation(app, chatId, ({ live }) => ({ live: appendLiveStatus(live, line, detail) }));
}

export function offerToContinue(app: App, { chatId, jobId }: PushEvents["zova:job-idle-terminal"]): void {
  changeConversation(app, chatId, () => ({ idleJobId: jobId }));
}

/** Once: why a turn failed may have come from the chat itself. */
function say(app: App, chatId: string, line: string): void {
  changeConversation(app, chatId, ({ live }) => ({
    live: live.at(-1)?.text === line ? live : appendLiveStatus(live, line),
  }));
}

function changeConversation(
  { state }: App,
  chatId: string,
  change: (conversation: Conversation) => Partial<Conversation>,
): void {
  const { conversations } = state.get();
  const before = conversationOf(state.get(), chatId);
  state.set({ conversations: { ...conversations, [chatId]: { ...before, ...change(before) } } });
}
