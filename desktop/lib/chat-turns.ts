/** What the desktop knows of its turns. Whoever begins one takes the chat's slot first: there is one turn a chat. */
export interface ChatTurns {
  take(chatId: string): boolean;
  free(chatId: string): void;
  /** The operator spoke: ZOVA may go on by itself anew. */
  noteOperator(chatId: string): void;
  noteNudge(chatId: string): void;
  /** Turns that ZOVA began since then. */
  nudgesOf(chatId: string): number;
  /** The operator's choice in his last message, which also holds for the turns that follow it. */
  chooseModel(chatId: string, model: string | undefined): void;
  modelOf(chatId: string): string | undefined;
  forget(chatId: string): void;
}

export function createChatTurns(): ChatTurns {
  const running = new Set<string>();
  const nudges = new Map<string, number>();
  const models = new Map<string, string>();
  return {
    take(chatId) {
      if (running.has(chatId)) return false;
      running.add(chatId);
      return true;
    },
    free: (chatId) => void running.delete(chatId),
    noteOperator: (chatId) => void nudges.delete(chatId),
    noteNudge: (chatId) => void nudges.set(chatId, (nudges.get(chatId) ?? 0) + 1),
    nudgesOf: (chatId) => nudges.get(chatId) ?? 0,
    chooseModel(chatId, model) {
      if (model) models.set(chatId, model);
      else models.delete(chatId);
    },
    modelOf: (chatId) => models.get(chatId),
    forget(chatId) {
      nudges.delete(chatId);
      models.delete(chatId);
    },
  };
}
