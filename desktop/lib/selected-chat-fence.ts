/** The chat that the windows work on. The version grows with every change, so that a way there and back shows. */
export interface ChatSelection {
  readonly chatId: string | null;
  readonly version: number;
}

export function advanceSelectedChatSelection(selection: ChatSelection, chatId: string | null): ChatSelection {
  return chatId === selection.chatId ? selection : { chatId, version: selection.version + 1 };
}

export function invalidateSelectedChatSelection({ chatId, version }: ChatSelection): ChatSelection {
  return { chatId, version: version + 1 };
}

export type FencedRead<Value> =
  { ok: true; value: Value } | { ok: false; unavailable: { status: "unavailable"; reason: string } };

/** Reads for one chat, whose answers count only while that chat stays selected. */
export function captureSelectedChatFence(options: { requestedChatId: string; readSelection(): ChatSelection }) {
  const { requestedChatId, readSelection } = options;
  const { version } = readSelection();
  return {
    async run<Value>(read: () => Promise<Value>, reason: string): Promise<FencedRead<Value>> {
      const value = await read();
      const now = readSelection();
      const holds = now.version === version && now.chatId === requestedChatId;
      return holds ? { ok: true, value } : { ok: false, unavailable: { status: "unavailable", reason } };
    },
  };
}
