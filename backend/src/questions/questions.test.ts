/*
 * Follows questions from asking to answer, withdrawal or handover, with real clients on one shared
 * test work. Each test starts a codex worker of its own, but the orchestrator is the same
 * throughout. The last test ends that orchestrator's turn, so it has to stay last: starting a
 * worker needs it.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestWork, type TestWork } from "../testing/test-work.ts";

let work: TestWork;
let turnId: string;
let orchestrator: Awaited<ReturnType<TestWork["startTurn"]>>["orchestrator"];
beforeAll(async () => {
  work = await startTestWork();
  ({ turnId, orchestrator } = await work.startTurn());
  await work.runner.reportJobProgress(turnId, { launched: true });
  // The second test leaves its worker running, so the third has two codex jobs at a time.
  await work.brain.operator.setFleet({ codex: 2 });
});
afterAll(() => work.brain.stop());

async function startWorker() {
  await orchestrator.enqueueDispatch({ vendor: "codex", brief: "GOAL: fix it", maxWallMs: 60_000 });
  const { job, token } = await work.claim();
  await work.runner.reportJobProgress(job.id, { launched: true });
  return { job, agent: work.brain.clientOf(token) };
}

const plain = { subject: "Which port?", body: "4000 is taken." };
const options = [
  { id: "a", label: "A" },
  { id: "b", label: "B" },
];
/**
 * Only "port" allows an answer in other words, so that "host" can show the refusal.
 */
const set = {
  ...plain,
  version: 2 as const,
  questions: [
    { id: "port", prompt: "Port?", options, allowOther: true },
    { id: "host", prompt: "Host?", options },
  ],
};

it("brings the operator's first answer to the agent that waits for it", async () => {
  const { operator } = work.brain;
  const { job, agent } = await startWorker();
  const asked = await agent.askQuestion(plain);
  expect(asked).toMatchObject({ ...plain, status: "open", askedByVendor: "codex", audience: "human" });
  const answer = { questionId: asked.id, taskId: job.taskId, answer: "4001" };
  // The question is for the human, so even the orchestrator of the same chat is refused.
  await expect(orchestrator.answerQuestion(answer)).rejects.toMatchObject({ status: 403 });
  // Started before the answers and awaited after them, so it shows that an answer ends the wait.
  const waiting = agent.getQuestion(asked.id, { waitMs: 5000 });
  // Both are sent at once with the right to answer; just one may find the question open.
  const answers = await Promise.all([operator.answerQuestion(answer), operator.answerQuestion(answer)]);
  expect(answers).toEqual([{ answered: true }, { answered: false }]);
  expect(await waiting).toMatchObject({ status: "answered", answer: "4001", answeredBy: "operator" });

  const taken = await agent.askQuestion(plain);
  await expect(orchestrator.withdrawQuestion(taken.id)).rejects.toMatchObject({ status: 403 });
  expect(await agent.withdrawQuestion(taken.id)).toMatchObject({ status: "withdrawn" });
  const left = await agent.askQuestion(plain);
  // The question is left open on purpose: the end of the job that asked has to withdraw it.
  await work.finish(job.id);
  expect(await orchestrator.getQuestion(left.id)).toMatchObject({ withdrawnReason: "asking_job_ended" });
});

it("takes each part of a set once, from whom it was meant for", async () => {
  const { job, agent } = await startWorker();
  const asked = await agent.askQuestion(set, "superagent");
  if (!("version" in asked)) throw new Error("It is a set.");
  const { questionSetId, audienceRevision } = asked;
  // The revision defaults to the one seen when asking, which the later steps use to send an
  // outdated answer.
  const part = (
    questionId: string,
    choice: { optionId: string } | { otherText: string },
    revision = audienceRevision,
  ) => ({ version: 2, questionSetId, questionId, audienceRevision: revision, ...choice }) as const;
  const { operator } = work.brain;
  const answer = (...args: Parameters<typeof part>) => operator.answerQuestionMember(job.taskId, part(...args));

  // The worker asked this itself, and no agent answers its own question.
  await expect(agent.answerQuestionMember(job.taskId, part("port", { optionId: "a" }))).rejects.toThrow();
  const first = await orchestrator.answerQuestionMember(job.taskId, part("port", { optionId: "a" }));
  expect(first).toMatchObject({ status: "open", answers: { port: { optionId: "a", answeringPrincipal: turnId } } });
  // Answered before, so looking again helps; the unknown option in the next step is wrong whatever
  // the set looks like now.
  await expect(answer("port", { optionId: "b" })).rejects.toMatchObject({ recovery: { refresh: true } });
  await expect(answer("host", { optionId: "c" })).rejects.toMatchObject({ recovery: { refresh: false } });
  await expect(answer("host", { otherText: "x" })).rejects.toMatchObject({ code: "question.other_text" });

  expect(await orchestrator.escalateQuestion(asked.id, { note: "Your call" })).toMatchObject({ audience: "human" });
  // Escalating moved the revision from "1" to "2", so the same answer fails with the old one and
  // is taken with the new one.
  await expect(answer("host", { optionId: "a" })).rejects.toMatchObject({ code: "question.moved" });
  const done = await answer("host", { optionId: "a" }, "2");
  // The operator gave the last part and so signs the whole set, though the orchestrator answered
  // "port".
  expect(done).toMatchObject({ status: "answered", answeredBy: "operator" });
});

it("hands what an orchestrator left open on to the operator", async () => {
  const { agent } = await startWorker();
  const asked = await agent.askQuestion(plain, "superagent");
  expect(asked.audience).toBe("superagent");
  // With the only orchestrator gone, the open question changes hands, and a new one meant for a
  // superagent goes to the human from the start.
  await work.finish(turnId);
  expect((await agent.getQuestion(asked.id)).audience).toBe("human");
  expect((await agent.askQuestion(plain, "superagent")).audience).toBe("human");
});
