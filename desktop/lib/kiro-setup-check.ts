import { kiroSeatReaderFrom, runKiroOnboardingCheck } from "@zova/adapters/kiro-onboarding";
import type { RequestHandlers } from "./request-handlers.ts";
import type { ChatDesk } from "./selected-chat.ts";

/** What keeps Kiro from working in the selected chat's folder, step by step. */
export function registerKiroSetupCheck({ handle }: RequestHandlers, desk: ChatDesk): void {
  handle("kiroSetupCheck", async () => {
    const { chatId } = desk.selection;
    const chat = chatId ? await desk.client.getChat(chatId).catch(() => undefined) : undefined;
    return runKiroOnboardingCheck(
      chat?.workspacePath ?? undefined,
      kiroSeatReaderFrom(() => desk.client.getFleet()),
    );
  });
}
