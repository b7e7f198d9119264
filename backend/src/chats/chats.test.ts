/*
 * Tests chats through the clients of a running test brain, with its real database and folders. The
 * tests share one brain and run in order, so chats left by one are seen by the next. Two of them
 * restart it and put the new one into the shared variable, which the later tests and the final
 * stop then use.
 */
import { symlinkSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { seedJob } from "../testing/seed-job.ts";
import { startTestBrain, type TestBrain } from "../testing/test-brain.ts";

let brain: TestBrain;
beforeAll(async () => {
  brain = await startTestBrain();
});
afterAll(() => brain.stop());

it("keeps a chat with its name over a restart, and lists it by its state", async () => {
  const { operator, workspace } = brain;
  const link = join(brain.dataDir, "link");
  // The chat is made through a link but must report the folder behind it.
  symlinkSync(workspace, link);
  const chat = await operator.createChat({ workspacePath: link });
  expect(chat).toMatchObject({ taskId: chat.id, status: "active", title: "New chat", workspacePath: workspace });
  await operator.updateChat({ chatId: chat.id, title: "Fix the parser" });

  const port = brain.port;
  const before = brain.token;
  brain = await brain.restart();
  // The port outlives the restart, the token doesn't, so the old client is of no use afterwards.
  expect([brain.port, brain.token === before]).toEqual([port, false]);
  expect(await brain.operator.getChat(chat.id)).toMatchObject({ title: "Fix the parser" });

  const archived = await brain.operator.archiveChat(chat.id);
  // Archiving again returns the very same record, which also shows that updatedAt wasn't moved.
  expect(await brain.operator.archiveChat(chat.id)).toEqual(archived);
  expect(await brain.operator.listChats()).toEqual([]);
  expect(await brain.operator.listChats({ status: "archived" })).toEqual([archived]);
  await expect(brain.operator.createTask({ title: "Late", chatId: chat.id })).rejects.toMatchObject({
    status: 409,
    code: "chat.archived",
  });
});

it("says what is wrong", async () => {
  const { operator, dataDir } = brain;
  // One path that isn't absolute, one that doesn't exist, and one that exists but is a file.
  for (const workspacePath of ["relative", "/no/such/folder", join(dataDir, "zova.db")]) {
    await expect(operator.createChat({ workspacePath })).rejects.toMatchObject({ code: "workspace.not_found" });
  }
  await expect(operator.getChat("unknown")).rejects.toMatchObject({ status: 404, code: "chat.not_found" });
});

it("makes one chat for a repeated request, also after a restart", async () => {
  const request = { workspacePath: brain.workspace, title: "Once", requestId: "request-1" };
  const first = await brain.operator.createChat(request);
  expect(await brain.operator.createChat(request)).toEqual(first);
  brain = await brain.restart();
  expect(await brain.operator.createChat(request)).toEqual(first);
  // The same request id with another title is a conflict, not a repeat: answering with the first
  // chat would hide the difference.
  await expect(brain.operator.createChat({ ...request, title: "Other" })).rejects.toMatchObject({
    status: 409,
    code: "idempotency.conflict",
  });
  // One chat after three equal requests. The list holds no other because the first test archived
  // its chat.
  expect((await brain.operator.listChats()).map((chat) => chat.title)).toEqual(["Once"]);
});

it("puts an agent's task into the agent's own chat", async () => {
  const chat = await brain.operator.createChat({ workspacePath: brain.workspace });
  const coordinator = brain.clientOf(seedJob(brain.store, { chatId: chat.id, mode: "orchestrator" }).token);
  expect(await coordinator.createTask({ title: "Write the tests" })).toMatchObject({ chatId: chat.id });
  expect((await coordinator.listChats()).map(({ id }) => id)).toEqual([chat.id]);

  // Without the orchestrator mode a job of the same chat may not make tasks.
  const worker = brain.clientOf(seedJob(brain.store, { chatId: chat.id }).token);
  await expect(worker.createTask({ title: "More" })).rejects.toMatchObject({ status: 403 });
  expect(await brain.agent.listChats()).toEqual([]);
});

it("says when the disk is full, and goes on when it isn't any more", async () => {
  const { operator, store, workspace } = brain;
  // The database may not grow beyond its present pages. Free room inside them can still take some
  // rows, hence 100 chats, whose titles of 200 characters are stored twice, in the chat and in its
  // task: about 40,000 characters.
  const pages = store.get<{ page_count: number }>("PRAGMA page_count")?.page_count ?? 0;
  store.all(`PRAGMA max_page_count = ${pages}`);
  const before = await operator.listChats();
  const create = () => operator.createChat({ workspacePath: workspace, title: "x".repeat(200) });
  await expect(Promise.all(Array.from({ length: 100 }, create))).rejects.toMatchObject({
    status: 503,
    code: "storage.full",
  });
  // Reading still works. Some chats may have fitted in before the disk was full, so the count may
  // have grown.
  expect((await operator.listChats()).length).toBeGreaterThanOrEqual(before.length);
  store.all("PRAGMA max_page_count = 100000");
  expect(await create()).toMatchObject({ status: "active" });
});
