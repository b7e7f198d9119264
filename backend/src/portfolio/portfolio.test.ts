/*
 * Checks the portfolio of a test work with one busy chat and one quiet one.
 */
import { expect, it } from "vitest";
import { startTestWork } from "../testing/test-work.ts";

it("tells for each chat what works in it and what waits", async () => {
  const { brain, chatId, runner, startTurn } = await startTestWork();
  const { operator, workspace } = brain;
  const quiet = await operator.createChat({ workspacePath: workspace });
  const { turnId, orchestrator } = await startTurn();
  // The session id is what makes the mission resumable below; without it, missing would name it.
  await runner.reportJobProgress(turnId, { launched: true, vendorSessionId: "s1" });
  // One question and one permission request, so that each of the two attention counts has
  // something to show.
  await orchestrator.askQuestion({ subject: "Which?", body: "One or two?" });
  await runner.requestPermission(turnId, { toolName: "Bash", input: { command: "ls /" } });

  const { missions, totalMissions } = await operator.getPortfolio();
  expect(totalMissions).toBe(2);
  expect(missions.find((mission) => mission.chatId === chatId)).toMatchObject({
    jobs: { queued: 0, running: 1, live: [{ jobId: turnId, isRoot: true }] },
    attention: { pendingApprovals: 1, openQuestions: 1 },
    resume: { resumable: true, vendor: "claude-code", rootJobId: turnId, missing: [] },
  });
  // A chat without jobs is still listed, with zeros.
  expect(missions.find((mission) => mission.chatId === quiet.id)?.jobs.running).toBe(0);
  // Both chats are active, so asking for archived ones finds none.
  expect((await operator.getPortfolio({ status: "archived" })).missions).toEqual([]);
  await brain.stop();
});
