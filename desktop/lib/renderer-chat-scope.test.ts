/*
 * Checks which chats, jobs, tasks, terminals and review threads a page may reach, using a small
 * client that derives its records from the ids asked for. The first test covers the fence that
 * drops answers after the selection moved. The others go through the guards one by one, and most
 * look at a refusal beside an accepted case, matching the message so that a wrong reason fails
 * too.
 */
import type { Chat } from "@zova/contracts/chat/chat";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { describe, expect, test } from "vitest";
import {
  authorizeRendererTerminalClose,
  createRendererChatOwnership,
  requireRendererDispatchJob,
  requireRendererRecordId,
  requireRendererTask,
  resolveRendererMcpAttachScope,
} from "./renderer-chat-scope.ts";
import { resolveReviewThreadTarget } from "./review-thread-scope.ts";
import { advanceSelectedChatSelection, type ChatSelection, captureSelectedChatFence } from "./selected-chat-fence.ts";

/** Jobs "a1", "a2" … belong to chat "a", with a task each. */
const client = {
  // The chat's own task has the chat's id, and only "old" is archived.
  getChat: async (id: string) =>
    ({ id, taskId: id, workspacePath: `/${id}`, status: id === "old" ? "archived" : "active" }) as Chat,
  // The first letter names the chat: "a1" belongs to "a", "b1" to "b".
  getDispatchJob: async (id: string) => ({ id, chatId: id.slice(0, 1) }) as DispatchJob,
  // Returns as many jobs as the limit asks for, so the highest task that is found shows which
  // limit the guard sent.
  listDispatchJobs: async (query?: { limit?: number }) =>
    Array.from({ length: query?.limit ?? 0 }, (_, index) => ({ taskId: `task-${index + 1}` }) as DispatchJob),
};

test("an answer counts only while its chat stays selected", async () => {
  let selection: ChatSelection = { chatId: "a", version: 0 };
  const fence = captureSelectedChatFence({ requestedChatId: "a", readSelection: () => selection });
  expect(await fence.run(async () => 1, "moved")).toEqual({ ok: true, value: 1 });
  const there = advanceSelectedChatSelection(selection, "b");
  // Selecting the selected chat again returns the same object, so it doesn't count as a move.
  expect(advanceSelectedChatSelection(there, "b")).toBe(there);
  // The selection is back on "a", yet the fence from before the detour still refuses: an equal
  // chat id alone doesn't make an older answer count.
  selection = advanceSelectedChatSelection(there, "a");
  expect(await fence.run(async () => 1, "moved")).toEqual({
    ok: false,
    unavailable: { status: "unavailable", reason: "moved" },
  });
});

test("ids from a page", () => {
  expect(requireRendererRecordId("aZ0._:-", "grant")).toBe("aZ0._:-");
  // Besides foreign characters and values that aren't strings, this tries both ends of the length:
  // nothing, and 201 characters where 200 are allowed.
  for (const id of ["", "a b", "a/b", "a".repeat(201), 7, null]) {
    expect(() => requireRendererRecordId(id, "grant")).toThrow("That grant is not a shape ZOVA issues.");
  }
});

test("a job and a task must be the selected chat's", async () => {
  await expect(requireRendererDispatchJob(client, "a", "a1")).resolves.toMatchObject({ id: "a1" });
  // "b1" is well formed and the client finds it, so only its chat can be the reason for the
  // refusal.
  await expect(requireRendererDispatchJob(client, "a", "b1")).rejects.toThrow(
    "That dispatch does not belong to the selected chat.",
  );
  await expect(requireRendererDispatchJob(client, null, "a1")).rejects.toThrow(
    "Select a chat before using this surface.",
  );
  // "old" is that chat's own task, which shows that the archived state is checked before the task.
  await expect(requireRendererTask(client, "old", "old")).rejects.toThrow("The selected chat is archived.");
  // "a" is the chat's own task and "task-150" comes from its jobs. With a limit of 200 the list
  // ends at "task-200", so "task-201" below is unknown.
  for (const task of ["a", "task-150"]) await requireRendererTask(client, "a", task);
  await expect(requireRendererTask(client, "a", "task-201")).rejects.toThrow(
    "That task does not belong to the selected chat.",
  );
});

test("a coordinator is attached to the named chat, else to the selected one", async () => {
  const scope = (selected: string | null, workspace: string | null, request: object) =>
    resolveRendererMcpAttachScope(client, selected, workspace, "/home", request);
  // The named chat brings its own workspace "/b"; the bound "/w" goes only with the selected chat.
  expect(await scope("a", "/w", { chatId: "b" })).toEqual({ chatId: "b", workspacePath: "/b" });
  expect(await scope("a", "/w", {})).toEqual({ chatId: "a", workspacePath: "/w" });
  expect(await scope(null, null, {})).toEqual({ workspacePath: "/home" });
  await expect(scope("a", "/w", { chatId: "old" })).rejects.toThrow("Cannot attach a coordinator to an archived chat.");
});

describe("a terminal may be closed", () => {
  const ownership = createRendererChatOwnership();
  ownership.note("a");
  // Deselecting adds nothing and takes nothing away, so "a" stays owned while no chat is selected.
  ownership.note(null);
  const close = (id: string) => authorizeRendererTerminalClose(client, id, ownership);

  // Each case returns the promise of the check and passes when that resolves. The first two ids
  // carry the chat itself, the last two lead to it through a job.
  test.each(["terminal-chat:a:shell.1", "terminal-chat:a", "terminal-a1", "terminal-a1.fork"])("%s", close);

  // The first two name chat "b", which was never noted. The next two have a known beginning but no
  // id in it, and "shell" has neither.
  test.each([
    ["terminal-chat:b:shell.1", "That terminal belongs to a mission this window has not opened."],
    ["terminal-b1.resume", "That terminal belongs to a mission this window has not opened."],
    ["terminal-chat:", "That terminal does not belong to a known chat."],
    ["terminal-.resume", "That terminal does not belong to a known chat."],
    ["shell", "That terminal does not belong to a known chat."],
  ])("not %s", (id, refusal) => expect(close(id)).rejects.toThrow(refusal));
});

test("a review thread is the selected chat's, or a task's", () => {
  expect(resolveReviewThreadTarget({ targetKind: "chat", targetId: "a" }, "a")).toMatchObject({ kind: "chat" });
  expect(resolveReviewThreadTarget({ targetKind: "task", targetId: "t" }, "a")).toMatchObject({
    kind: "task",
    taskId: "t",
  });
  // The id is that of the selected chat, so the kind alone causes the refusal.
  expect(() => resolveReviewThreadTarget({ targetKind: "job", targetId: "a" }, "a")).toThrow("nothing else.");
  expect(() => resolveReviewThreadTarget({ targetKind: "chat", targetId: "b" }, "a")).toThrow(
    "not the selected mission's.",
  );
  // Even a task's thread needs a selected chat.
  expect(() => resolveReviewThreadTarget({ targetKind: "task", targetId: "t" }, null)).toThrow("Select a mission");
});
