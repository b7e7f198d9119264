export const CHAT_TERMINAL_SESSION_PREFIX = "terminal-chat:";
const JOB_TERMINAL_SESSION_PREFIX = "terminal-";
/** A job's own vendor session, reopened in a terminal. */
export const TAKEOVER_SESSION_SUFFIXES = [".resume", ".fork"] as const;

const SLOT = /^([a-z][a-z0-9-]{0,63})\.([1-9][0-9]{0,3})$/;

/** Which terminal of a chat: a kind, such as "shell" or a vendor, and its number among those. */
export interface ChatTerminalScope {
  chatId: string;
  kind: string | null;
  ordinal: number | null;
}

export function chatTerminalSessionId(chatId: string, kind: string, ordinal: number): string {
  const slot = `${kind}.${ordinal}`;
  if (!chatId) throw new Error("a chat terminal session needs a chat id");
  if (!SLOT.test(slot)) throw new Error(`'${slot}' is not a valid terminal tab slot (kind + small ordinal)`);
  return `${CHAT_TERMINAL_SESSION_PREFIX}${chatId}:${slot}`;
}

export function isChatTerminalSessionId(id: string): boolean {
  return id.startsWith(CHAT_TERMINAL_SESSION_PREFIX);
}

export function parseChatTerminalSessionId(id: string): ChatTerminalScope | null {
  return isChatTerminalSessionId(id) ? parseChatTerminalScope(id.slice(CHAT_TERMINAL_SESSION_PREFIX.length)) : null;
}

export function parseChatTerminalScope(scope: string): ChatTerminalScope | null {
  if (!scope) return null;
  const colon = scope.lastIndexOf(":");
  const slot = colon > 0 ? SLOT.exec(scope.slice(colon + 1)) : null;
  if (!slot) return { chatId: scope, kind: null, ordinal: null };
  return { chatId: scope.slice(0, colon), kind: slot[1]!, ordinal: Number(slot[2]) };
}

/** The dispatch whose terminal this is, or null for any other session. */
export function jobOfTerminalSession(id: string): string | null {
  if (isChatTerminalSessionId(id) || !id.startsWith(JOB_TERMINAL_SESSION_PREFIX)) return null;
  const job = id.slice(JOB_TERMINAL_SESSION_PREFIX.length);
  const suffix = TAKEOVER_SESSION_SUFFIXES.find((end) => job.endsWith(end)) ?? "";
  return job.slice(0, job.length - suffix.length) || null;
}
