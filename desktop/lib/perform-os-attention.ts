import type { Notification, Shell } from "@zova/shell/shell";
import {
  type AttentionTarget,
  EMPTY_OS_ATTENTION_MEMORY,
  type OsAttentionInput,
  type OsAttentionMemory,
  osAttentionKey,
  planOsAttention,
} from "./os-attention.ts";

/** The next look at the desktop's state withdraws the notice of an ended job; it stays long enough to be read. */
const FINISHED_NOTICE_MS = 8000;

/** Carries what waits for the person into the operating system. One call is one step: plans never interleave. */
export function createOsAttention(options: {
  shell: Pick<Shell, "notify" | "setBadge">;
  soundEnabled(): boolean;
  openTarget(target: AttentionTarget): void;
}): (input: OsAttentionInput) => void {
  const { shell, soundEnabled, openTarget } = options;
  const shown = new Map<string, Notification>();
  /** Jobs are seen to have ended again and again. */
  const announcedEnds = new Set<string>();
  let memory: OsAttentionMemory = EMPTY_OS_ATTENTION_MEMORY;

  function firstEnds({ terminalTransitions = [] }: OsAttentionInput) {
    return terminalTransitions.filter(({ id, status }) => {
      const key = osAttentionKey("finished", id, status);
      const first = !announcedEnds.has(key);
      announcedEnds.add(key);
      return first;
    });
  }

  return (input) => {
    const plan = planOsAttention({ ...input, terminalTransitions: firstEnds(input) }, memory, {
      soundEnabled: soundEnabled(),
    });
    for (const key of plan.clears) {
      const notification = shown.get(key);
      shown.delete(key);
      if (key.startsWith('["finished"')) setTimeout(() => notification?.close(), FINISHED_NOTICE_MS).unref();
      else notification?.close();
    }
    for (const { key, title, body, silent, target } of plan.notifications) {
      shown.set(key, shell.notify({ title, body, silent, clicked: () => openTarget(target) }));
    }
    if (plan.badge !== null) shell.setBadge(plan.badge);
    memory = plan;
  };
}
