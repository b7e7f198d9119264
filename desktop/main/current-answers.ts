import type { ZovaApiClient } from "@zova/client/api-client";
import type { Desktop } from "./context.ts";
import { readBrain } from "./read-brain.ts";

export type BrainAnswers = Awaited<ReturnType<typeof readBrain>>;

export interface DatedAnswers {
  answers: BrainAnswers;
  /** They hold for this brain and this selected chat, as long as nothing changed there. */
  client: ZovaApiClient;
  chatId: string | null;
  revision: string;
  readAt: number;
}

/** Some answers change by time alone. */
const GOOD_FOR_MS = 20_000;

/** What the brain says now. Windows ask all the time, but mostly nothing happened: then one small question does. */
export async function currentAnswers(desktop: Desktop): Promise<BrainAnswers> {
  const { client, lastAnswers: last } = desktop;
  const { chatId } = desktop.selection;
  const revision = await client.getRevision().catch(() => undefined);
  const isSame = last?.revision === revision && last?.client === client && last.chatId === chatId;
  if (last && isSame && performance.now() - last.readAt < GOOD_FOR_MS) return last.answers;

  const readAt = performance.now();
  await desktop.consent.refresh();
  const answers = await readBrain(desktop);
  const isWhole = revision !== undefined && answers.incompleteSources.length === 0;
  desktop.lastAnswers = isWhole ? { answers, client, chatId, revision, readAt } : undefined;
  return answers;
}
