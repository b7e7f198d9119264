import type { FollowUp } from "./steering.ts";

/** An agent whose tool keeps no session has to be told again what it was at. */
export function followUpPrompt(brief: string, { message, before }: FollowUp, remembers: boolean): string {
  if (remembers) return message;
  return `${brief}\n\nYou worked on this before, and said at last:\n\n${before.text}\n\nNow go on with this:\n\n${message}`;
}
