/*
 * Checks the consent switch through the API clients, from its default to a flip by the operator
 * and one by an attached agent.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { seedJob } from "../testing/seed-job.ts";
import { startTestBrain, type TestBrain } from "../testing/test-brain.ts";

let brain: TestBrain;
beforeAll(async () => {
  brain = await startTestBrain();
});
afterAll(() => brain.stop());

it("is off until the operator turns it on, and says who did", async () => {
  const { operator, store, workspace } = brain;
  const status = async () => (await operator.getStandingConsentStatus()).consentAll;
  expect(await status()).toEqual({ enabled: false, lastFlip: null, source: "default" });
  expect(await operator.setConsentAll(true, "desktop")).toMatchObject({ enabled: true, source: "operator" });

  const chat = await operator.createChat({ workspacePath: workspace });
  const { jobId, token } = seedJob(store, { chatId: chat.id, mode: "attached-coordinator" });
  // The agent also passes "desktop", but its token decides: the flip is kept under its seat, with
  // the vendor and id of the seeded job.
  await brain.clientOf(token).setConsentAll(false, "desktop");
  expect((await status()).lastFlip?.actor).toEqual({ surface: "mcp-seat", vendor: "codex", jobId });
});
