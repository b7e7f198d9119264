import { QuestionAsk, QuestionWithdrawal, StructuredAnswerSubmit } from "@zova/contracts/questions/question-ask";
import { QuestionAudience, StoredQuestion, StructuredQuestionRecord } from "@zova/contracts/questions/question-record";
import { z } from "zod";
import { requestId, waitMs } from "./forms.ts";
import { operation } from "./operation.ts";

const questionId = z.string();
const question = z.strictObject({ question: StoredQuestion });

/** An answer is information for the agent that asked; it never permits anything. */
export const questionOperations = {
  /** Newest first, at most 100. */
  listOpenQuestions: operation({
    method: "GET",
    path: "/api/questions",
    access: "either",
    args: [],
    input: z.strictObject({
      chatId: z.string().optional(),
      taskId: z.string().optional(),
      audience: QuestionAudience.optional(),
      /** Only those whose asking job still runs. */
      liveOnly: z.boolean().default(false),
      /** Whether the caller can show question sets; otherwise they are only counted. */
      structured: z.boolean().default(false),
    }),
    answer: z.strictObject({
      questions: z.array(StoredQuestion),
      truncated: z.boolean(),
      coverage: z.literal("available"),
      unsupportedPendingCount: z.int().min(0),
    }),
  }),
  askQuestion: operation({
    method: "POST",
    path: "/api/questions",
    access: "agent",
    needs: "job",
    args: ["ask", "audience"],
    key: "requestId",
    pick: "question",
    input: z.strictObject({ ask: QuestionAsk, audience: QuestionAudience.default("human"), requestId }),
    answer: question,
  }),
  getQuestion: operation({
    method: "GET",
    path: "/api/questions/:questionId",
    access: "agent",
    needs: "job",
    args: ["questionId"],
    pick: "question",
    input: z.strictObject({
      questionId,
      /** Wait this long for a next answer. */
      waitMs,
    }),
    answer: question,
  }),
  withdrawQuestion: operation({
    method: "POST",
    path: "/api/questions/:questionId/withdraw",
    access: "agent",
    needs: "job",
    args: ["questionId", "withdrawal"],
    pick: "question",
    input: z.strictObject({ questionId, withdrawal: QuestionWithdrawal.default({}) }),
    answer: question,
  }),
  /** In free words. An orchestrator answers only what its agents ask it, not what they ask the operator. */
  answerQuestion: operation({
    method: "POST",
    path: "/api/questions/:questionId/answer",
    access: "either",
    needs: "coordinator",
    args: [],
    input: z.strictObject({ questionId, taskId: z.string(), answer: z.string().trim().min(1).max(2000) }),
    /** False when the question was closed before. */
    answer: z.strictObject({ answered: z.boolean() }),
  }),
  /** Refused with "question.<reason>"; `recovery.refresh` tells whether another look at the set helps. */
  answerQuestionMember: operation({
    method: "POST",
    path: "/api/question-sets/answers",
    access: "either",
    needs: "coordinator",
    args: ["taskId", "answer"],
    pick: "set",
    input: z.strictObject({ taskId: z.string(), answer: StructuredAnswerSubmit }),
    answer: z.strictObject({ set: StructuredQuestionRecord }),
  }),
  /** An orchestrator that can't answer hands the question on to the operator. */
  escalateQuestion: operation({
    method: "POST",
    path: "/api/questions/:questionId/escalate",
    access: "agent",
    needs: "coordinator",
    args: ["questionId"],
    pick: "question",
    input: z.strictObject({ questionId, note: z.string().trim().min(1).max(2000).optional() }),
    answer: question,
  }),
};
