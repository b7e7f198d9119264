/*
 * Takes answers to plain questions, given in free words, and to sets, whose parts are answered one
 * by one. Both ways first check that the answerer may answer at all, then that the question is
 * still open, and only then change it. A set is told from a plain question by its version field.
 * The callers run this within a store write, so check and change belong together.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { StructuredAnswerSubmit } from "@zova/contracts/questions/question-ask";
import type {
  RecordedStructuredAnswer,
  StoredQuestion,
  StructuredQuestionRecord,
} from "@zova/contracts/questions/question-record";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import { changeQuestion, getQuestion } from "./questions.ts";

/** The job of an orchestrator that answers; without one it is the operator. */
type Answerer = DispatchJob | undefined;

/** Answers whether the question was still open. */
export function answerQuestion(
  store: Store,
  { questionId, taskId, answer }: { questionId: string; taskId: string; answer: string },
  answerer: Answerer,
): boolean {
  const question = requireAnswerable(getQuestion(store, questionId), taskId, answerer);
  // Coming too late is no error here: the caller learns it from the false, and the first answer
  // stays.
  if (question.status !== "open") return false;
  if ("version" in question) refuseAnswer("structured", "Choose an answer for each part of this question.");
  changeQuestion(store, questionId, { status: "answered", answer, answeredAt: store.now(), ...signatureOf(answerer) });
  return true;
}

/**
 * The refusals with refresh true are those where the set has changed since the caller saw it, so
 * looking again helps. The others mean that the submitted answer doesn't fit the set.
 */
export function answerMember(
  store: Store,
  taskId: string,
  submit: StructuredAnswerSubmit,
  answerer: Answerer,
): StructuredQuestionRecord {
  const { questionSetId, questionId, audienceRevision } = submit;
  const set = requireAnswerable(getQuestion(store, questionSetId), taskId, answerer);
  if (!("version" in set)) return refuseAnswer("plain", "This question is answered in your own words.");
  const member = set.questions.find(({ id }) => id === questionId);
  if (!member) return refuseAnswer("unknown_member", "This question has no such part.");
  if (set.status !== "open") refuseAnswer("closed", "This question isn't open any more.", true);
  if (set.audienceRevision !== audienceRevision) refuseAnswer("moved", "This question changed: look again.", true);
  // Looks only at own keys, so a part whose id is, say, "toString" doesn't pass for answered.
  if (Object.hasOwn(set.answers, questionId)) refuseAnswer("answered", "This part was answered before.", true);
  if ("optionId" in submit && !member.options.some(({ id }) => id === submit.optionId)) {
    refuseAnswer("unknown_option", "This is none of the answers to choose from.");
  }
  if ("otherText" in submit && !member.allowOther) refuseAnswer("other_text", "Choose one of the given answers.");

  const answeredAt = store.now();
  // Taken out so that it isn't recorded with the answer.
  const { preempt, ...chosen } = submit;
  const answer: RecordedStructuredAnswer = {
    ...chosen,
    answeringPrincipal: answerer ? answerer.id : "operator",
    eventId: store.newId(),
    answeredAt,
  };
  const answers = { ...set.answers, [questionId]: answer };
  // Tested with the new answer included. For a set of port and host, the answer to port leaves it
  // open and the one to host completes it.
  const isComplete = set.questions.every(({ id }) => Object.hasOwn(answers, id));
  // Until the last part is in, only the answers change. The set is then signed by whoever gave
  // that last part, while each answer keeps its own principal.
  return changeQuestion(store, questionSetId, {
    answers,
    ...(isComplete && { status: "answered", answeredAt, ...signatureOf(answerer) }),
  }) as StructuredQuestionRecord;
}

/** What agents ask the operator, only the operator answers. */
export function requireAnswerable<Question extends StoredQuestion>(
  question: Question,
  taskId: string,
  answerer: Answerer,
): Question {
  // Without an answerer it is the operator, who may answer either audience. A job may answer only
  // what was meant for the superagent, and never its own question.
  if (question.taskId !== taskId) refuse(409, "question.foreign", "This question belongs to another task.");
  if (answerer && (question.audience !== "superagent" || question.jobId === answerer.id)) {
    refuse(403, "question.audience", "Only the operator can answer this question.");
  }
  return question;
}

/**
 * Typed as never, so the code after a failed check can rely on the check.
 */
function refuseAnswer(reason: string, message: string, refresh = false): never {
  return refuse(409, `question.${reason}`, message, { recovery: { refresh } });
}

function signatureOf(answerer: Answerer) {
  return answerer ? { answeredBy: "superagent", answeredByJobId: answerer.id } : { answeredBy: "operator" };
}
