/*
 * Runs the stopping of a chat against a fake client whose set of running jobs changes as they are
 * interrupted. It covers jobs that end, one that refuses and one that begins midway, and that
 * archiving waits for all of them.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { expect, test, vi } from "vitest";
import { cancelChat, stopThenArchiveChat } from "./stop-chat.ts";

/**
 * Short enough that a job which never ends costs a test only milliseconds.
 */
const patience = { settleMs: 30, pollMs: 1 };

/** Jobs of which only those named end when they are asked to; "late" begins with the first look. */
function chatWith(active: string[], obedient: string[]) {
  const running = new Set(active);
  return {
    listDispatchJobs: async () => [...running].map((id) => ({ id }) as DispatchJob),
    interruptDispatchJob: vi.fn(async (id: string) => {
      // Interrupting "first" starts "late", so a single listing at the outset would miss it.
      if (id === "first") running.add("late");
      if (id === "refuses") throw new Error("no");
      if (obedient.includes(id)) running.delete(id);
      return {} as DispatchJob;
    }),
    archiveChat: vi.fn(async () => ({ id: "c" }) as never),
  };
}

test.each([
  [[], "Nothing was running in this chat."],
  [["first"], "Stopped 2 tasks."],
  [["first", "refuses"], "1 task is still stopping; 2 stopped."],
])("stops %j and what starts meanwhile", async (active, summary) => {
  const client = chatWith(active, ["first", "late"]);
  expect(await cancelChat(client, "c", patience)).toMatchObject({ summary });
  // As many distinct ids as calls: no job is interrupted twice, however often the list is polled.
  expect(new Set(client.interruptDispatchJob.mock.calls.flat()).size).toBe(
    client.interruptDispatchJob.mock.calls.length,
  );
});

test("archives nothing while an agent still works", async () => {
  const busy = chatWith(["a"], []);
  await expect(stopThenArchiveChat(busy, "c", patience)).rejects.toThrow("1 task is still stopping in this chat.");
  expect(busy.archiveChat).not.toHaveBeenCalled();
  expect(await stopThenArchiveChat(chatWith(["a"], ["a"]), "c", patience)).toEqual({ id: "c" });
});
