import { QuestionAudience, StoredQuestion } from "@zova/contracts/questions/question-record";
import { z } from "zod";
import { operation } from "./operation.ts";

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
};
