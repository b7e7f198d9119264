import { selectChat } from "../selected-chat.ts";
import { writeStored } from "../storage.ts";
import { type AppState, SHOWN_CHAT_KEY } from "./app-state.ts";
import type { App } from "./create-app.ts";
import { reviewApproval } from "./decision-actions.ts";
import { closeTab } from "./navigation.ts";
import { hearAssistant, hearStatus, offerToContinue } from "./turn-actions.ts";

const POLL_MS = 2000;

/** Follows the desktop: its state, its pushes, and which chat it works on. Answers the function that ends it all. */
export function startApp(app: App): () => void {
  const { zova, state, poll } = app;
  poll.start(POLL_MS);
  const ends = [
    poll.stop,
    tellShownChat(app),
    zova.on("zova:assistant", (said) => hearAssistant(app, said)),
    zova.on("zova:status", (status) => hearStatus(app, status)),
    zova.on("zova:job-idle-terminal", (idle) => offerToContinue(app, idle)),
    zova.on("zova:open-approval", ({ approvalId }) => reviewApproval(app, approvalId)),
    zova.on("zova:open-command-palette", () => state.set({ paletteOpen: true })),
    zova.on("zova:close-active-tab", () => closeTab(app, state.get().activeTab)),
  ];
  return () => {
    for (const end of ends) end();
  };
}

/** The main process works on the chat that is shown. What it refused during an outage it is told again. */
function tellShownChat({ zova, state }: App): () => void {
  let told: string | null | undefined;
  let refused: Pick<AppState, "desktop" | "chatId"> | undefined;
  return state.subscribe(() => {
    const { desktop, chatId } = state.get();
    if (!desktop?.online || chatId === told) return;
    if (refused?.desktop === desktop && refused.chatId === chatId) return;
    told = chatId;
    if (chatId) writeStored(SHOWN_CHAT_KEY, chatId); // The next start begins where this one ends.
    selectChat(zova, chatId).catch(() => {
      if (told !== chatId) return;
      told = undefined;
      refused = { desktop, chatId };
    });
  });
}
