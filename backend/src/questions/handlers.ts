/*
 * Connects the question operations to the functions that ask, answer and change questions. Who
 * calls decides a lot here: an agent is turned into its job, while the operator stands for no job.
 * Answering, withdrawing and escalating run inside store.write, so that what was checked still
 * holds when the change is made.
 */
import type { questionOperations } from "@zova/client/operations/questions";
import type { StoredQuestion } from "@zova/contracts/questions/question-record";
import type { Call, Handlers } from "../http/call.ts";
import { once } from "../http/once.ts";
import { refuse } from "../http/refusal.ts";
import { callingJob } from "../jobs/calling-job.ts";
import { answerMember, answerQuestion, requireAnswerable } from "./answer-question.ts";
import { askQuestion, handToOperator } from "./ask-question.ts";
import { changeQuestion, getQuestion, listOpenQuestions, questionTopic } from "./questions.ts";

export const questionHandlers: Handlers<keyof typeof questionOperations> = {
  listOpenQuestions: ({ store, input }) => listOpenQuestions(store, input),
  askQuestion: (call) =>
    once(call, () => {
      const { store, input, principal } = call;
      return { question: askQuestion(store, callingJob(store, principal), input.ask, input.audience) };
    }),
  getQuestion: async ({ store, input, signal }) => {
    const { status } = getQuestion(store, input.questionId);
    // Only an open question is worth waiting for. It is read again afterwards, because the wait
    // can end with an answer or just with the time running out.
    if (status === "open") await store.wait(questionTopic(input.questionId), input.waitMs, signal);
    return { question: getQuestion(store, input.questionId) };
  },
  withdrawQuestion: ({ store, input, principal }) =>
    store.write(() => {
      const { id, jobId } = getQuestion(store, input.questionId);
      if (jobId !== callingJob(store, principal).id) {
        refuse(403, "question.foreign", "Only the agent that asked can take a question back.");
      }
      // Without a reason this is false, and spreading false adds no fields.
      const why = "reason" in input.withdrawal && {
        withdrawnReason: input.withdrawal.reason,
        withdrawnCitedNoteIds: input.withdrawal.citedNoteIds,
      };
      return { question: changeQuestion(store, id, { status: "withdrawn", ...why }) };
    }),
  answerQuestion: (call) => ({
    answered: call.store.write(() => answerQuestion(call.store, call.input, answererOf(call))),
  }),
  answerQuestionMember: (call) => ({
    set: call.store.write(() => answerMember(call.store, call.input.taskId, call.input.answer, answererOf(call))),
  }),
  // An agent may hand on only what it could have answered itself. The question's own task is
  // passed, so only the check of the audience matters here.
  escalateQuestion: (call) =>
    call.store.write(() => {
      const { store, input } = call;
      const question: StoredQuestion = getQuestion(store, input.questionId);
      requireAnswerable(question, question.taskId, answererOf(call));
      return { question: handToOperator(store, question, input.note) };
    }),
};

/**
 * Undefined means the operator to everything that takes an answerer, so any other principal has to
 * be resolved to its job.
 */
function answererOf({ principal, store }: Call) {
  return principal.kind === "operator" ? undefined : callingJob(store, principal);
}
