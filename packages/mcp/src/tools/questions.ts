/*
 * Carries questions from an agent to the orchestrator or the operator, and the answers back. A
 * question takes one of two shapes: plain text, or a versioned set when options were given, and
 * both question_answer and answerOf tell them apart by the "version" key. The model deals only in
 * labels: option ids are made when asking, found by label when answering, and turned back into
 * labels when reading.
 */
import type { StoredQuestion } from "@zova/contracts/questions/question-record";
import { z } from "zod";
import { tool } from "../tool.ts";
import { waitSeconds, waitUntil } from "../wait-until.ts";

const questionId = z.string();

/** An answer is information; it never permits anything. */
export const questionTools = {
  question_ask: tool({
    description:
      "Asks for a decision that you can't make yourself. Then wait with question_status: the question ends with your turn. Say in the text what you would do without an answer.",
    input: z.strictObject({
      subject: z.string().trim().min(1).max(120).describe("The question in one line."),
      body: z.string().trim().min(1).max(2000).describe("What one must know to answer it."),
      options: z.array(z.string().trim().min(1).max(80)).min(2).max(4).optional().describe("Answers to choose from."),
      to: z
        .enum(["orchestrator", "operator"])
        .default("orchestrator")
        .describe("The operator only for what a person must decide."),
    }),
    async run({ brain }, { subject, body, options, to }) {
      // The options ["Old", "New"] become option-1 and option-2 in a set with one member. Without
      // options this stays undefined, spreading it adds nothing, and a plain question is asked.
      const set = options && {
        version: 2 as const,
        questions: [
          {
            id: "answer",
            prompt: subject,
            options: options.map((label, index) => ({ id: `option-${index + 1}`, label })),
            allowOther: true,
          },
        ],
      };
      // The names that the model sees are mapped to the brain's audiences: operator is "human",
      // orchestrator is "superagent".
      const question = await brain.askQuestion({ subject, body, ...set }, to === "operator" ? "human" : "superagent");
      return { questionId: question.id };
    },
  }),
  question_status: tool({
    description: "Whether your question was answered, and how.",
    input: z.strictObject({ questionId, waitSeconds }),
    async run({ brain }, { questionId, waitSeconds }) {
      const read = (waitMs: number) => brain.getQuestion(questionId, { waitMs });
      // Whatever ends the open state ends the wait, so a withdrawn question doesn't keep its asker
      // waiting.
      const question = await waitUntil(waitSeconds, read, ({ status }) => status !== "open");
      return { status: question.status, answer: answerOf(question) };
    },
  }),
  question_withdraw: tool({
    description: "Takes your question back when you no longer need the answer.",
    input: z.strictObject({ questionId }),
    run: async ({ brain }, { questionId }) => ({ status: (await brain.withdrawQuestion(questionId)).status }),
  }),
  question_answer: tool({
    description:
      "Answers a worker's question, as dispatch_status lists it; give an option's label where there are options. What only the operator can decide, hand on with toOperator and your own view as the answer.",
    input: z.strictObject({
      questionId,
      answer: z.string().trim().min(1).max(2000),
      toOperator: z.boolean().default(false),
    }),
    async run({ brain }, { questionId, answer, toOperator }) {
      // Handing on leaves before the lookup below: nothing is answered, and the orchestrator's
      // text goes along as a note.
      if (toOperator) {
        await brain.escalateQuestion(questionId, { note: answer });
        return "The operator is asked now.";
      }
      // The list is read anew because answering needs the question's shape, its task and its
      // current audienceRevision, none of which the model passes in.
      const { questions } = await brain.listOpenQuestions({ structured: true });
      const question = questions.find(({ id }) => id === questionId);
      if (!question) throw new Error("This question isn't open any more.");
      const { taskId } = question;
      if (!("version" in question)) {
        await brain.answerQuestion({ questionId, taskId, answer });
        return "Answered.";
      }
      // The first member without an answer is taken, so a set with several members is answered one
      // call at a time, in its own order.
      const part = question.questions.find(({ id }) => !Object.hasOwn(question.answers, id));
      // The label must match exactly. For Old and New, "New" is sent as option-2, while "new" or
      // "Either" goes as free text in otherText.
      const option = part?.options.find(({ label }) => label === answer);
      await brain.answerQuestionMember(taskId, {
        version: 2,
        questionSetId: questionId,
        questionId: part?.id ?? "",
        audienceRevision: question.audienceRevision,
        ...(option ? { optionId: option.id } : { otherText: answer }),
      });
      return "Answered.";
    },
  }),
};

/**
 * A plain question gives its answer as stored; a set gives a list with one entry for each answered
 * member.
 */
function answerOf(question: StoredQuestion): unknown {
  if (!("version" in question)) return question.answer;
  return question.questions.flatMap(({ id, options }) => {
    // Members without an answer are skipped, so a set that nobody has answered yet gives an empty
    // list.
    const answer = question.answers[id];
    if (!answer) return [];
    return "otherText" in answer ? answer.otherText : options.find((option) => option.id === answer.optionId)?.label;
  });
}
