/*
 * Counts how often the fleet is fetched to tell a remembered answer from a new read.
 */
import { expect, test, vi } from "vitest";
import type { Desktop } from "./context.ts";
import { currentAnswers } from "./current-answers.ts";

test("the brain is read anew only when something changed there", async () => {
  let revision = "1";
  const getFleet = vi.fn(async () => ({}));
  const known = { getRevision: async () => revision, getFleet };
  // Methods other than the two known ones answer with an empty list, which is enough for a whole
  // read.
  const client = new Proxy(known, { get: (of, name) => Reflect.get(of, name) ?? (async () => []) });
  const desktop = { client, selection: { chatId: null }, consent: { refresh: async () => null } } as unknown as Desktop;

  const first = await currentAnswers(desktop);
  expect(await currentAnswers(desktop)).toBe(first);
  revision = "2";
  await currentAnswers(desktop);
  desktop.selection = { ...desktop.selection, chatId: "chat" };
  await currentAnswers(desktop);
  // One read at first, none for the repeated call, one for revision "2" and one for the other
  // chat.
  expect(getFleet).toHaveBeenCalledTimes(3);
});
