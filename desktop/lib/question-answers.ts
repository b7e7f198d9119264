/*
 * Passes the operator's answers from the request handlers on to the desk's client. A failed single
 * answer rejects its request, whereas a failed answer to a set becomes a result with `accepted:
 * false`, which carries a code, a message and whether to refresh.
 */
import { ZovaApiHttpError } from "@zova/client/api-error";
import type { StructuredAnswerSubmit } from "@zova/contracts/questions/question-ask";
import type { StructuredAnswerResult } from "../shared/requests.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import type { ChatDesk } from "./selected-chat.ts";

/** What the operator answers to agents. */
export function registerQuestionAnswers({ handle }: RequestHandlers, desk: Pick<ChatDesk, "client">): void {
  handle("answerQuestion", (answer) => desk.client.answerQuestion(answer));

  handle("answerQuestionSet", async ({ taskId, ...answer }) => {
    try {
      // The brain checks the form, and says what is wrong with it.
      const submitted = { ...answer, version: 2 } as StructuredAnswerSubmit;
      // The task id addresses the call and is kept out of the submitted form.
      const set = await desk.client.answerQuestionMember(taskId, submitted);
      return { accepted: true, set, complete: set.status !== "open" } as const;
    } catch (error) {
      return answerRefusal(error as Error);
    }
  });
}

/** A question that changed meanwhile is worth another look. */
function answerRefusal(error: Error): StructuredAnswerResult {
  const message = error.message || "The structured answer could not be delivered.";
  // Only an HTTP error whose code begins with "question." keeps its own code; everything else, a
  // lost connection included, becomes "answer_failed" without a refresh.
  const isRefused = error instanceof ZovaApiHttpError && error.code?.startsWith("question.");
  if (!isRefused) return { accepted: false, code: "answer_failed", refresh: false, message };
  // Object() turns a missing recovery into an empty object, so the destructuring can't throw, and
  // only a literal `true` asks for a refresh.
  const { refresh } = Object(error.recovery) as { refresh?: unknown };
  return { accepted: false, code: error.code as string, refresh: refresh === true, message };
}
