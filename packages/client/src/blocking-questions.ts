import type { StructuredAnswerSubmit } from "@zova/contracts/questions/question-ask";
import { StructuredQuestionRecord } from "@zova/contracts/questions/question-record";
import { requestOperation } from "./api-client.ts";
import { ZovaApiHttpError } from "./api-error.ts";
import { questionOperations as rows } from "./operations/questions.ts";

export interface QuestionsEndpoint {
  apiBase: string;
  apiToken?: string | undefined;
}

/** An answer that the brain didn't take. */
export class StructuredQuestionRefusal extends Error {
  override readonly name = "StructuredQuestionRefusal";
  readonly code: string;
  /** The question changed meanwhile: another look at it helps. */
  readonly refresh: boolean;

  constructor(code: string, message: string, refresh: boolean) {
    super(message);
    this.code = code;
    this.refresh = refresh;
  }
}

/** Answers one part of a question set, and gets the set as it is then. */
export async function answerBlockingQuestion(
  { apiBase, apiToken }: QuestionsEndpoint,
  taskId: string,
  answer: StructuredAnswerSubmit,
): Promise<StructuredQuestionRecord> {
  const coordinates = { baseUrl: apiBase, apiToken };
  try {
    const answered = await requestOperation(fetch, coordinates, rows.answerQuestionMember, { taskId, answer });
    return StructuredQuestionRecord.parse((answered as { set: unknown }).set);
  } catch (error) {
    if (!(error instanceof ZovaApiHttpError) || !error.code?.startsWith("question.")) throw error;
    const { refresh } = Object(error.recovery) as { refresh?: unknown };
    throw new StructuredQuestionRefusal(error.code, error.message, refresh === true);
  }
}
