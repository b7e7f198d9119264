/*
 * Defines with zod what a stored question may look like, both the kind answered in free words and
 * the set of questions answered by options. Small schemas for ids, lines, options and questions
 * build up into two record schemas that share one block of fields. Field limits are checked one by
 * one; the structured record then compares its fields with each other, so that questions, answers
 * and status agree. StoredQuestion at the end accepts either kind.
 */
import { z } from "zod";
import { carriesDangerous, structuredText } from "../base/dangerous-text.ts";
import { valuesAreUnique } from "../base/forms.ts";
import { CrewRole } from "../roles/crew-role.ts";

/**
 * Question ids also serve as keys of the answers object. The pattern admits words such as
 * "constructor", so a lookup by id has to ask for own keys.
 */
export const StructuredId = z.string().regex(/^[A-Za-z0-9_-]{1,64}$/);
/** A short line that stays as given. */
export const BoundedLine = z
  .string()
  .min(1)
  .max(128)
  .refine((text) => text.trim() !== "" && !carriesDangerous(text));

export const QuestionStatus = z.enum(["open", "answered", "withdrawn"]);
export const QuestionAudience = z.enum(["superagent", "human"]);
export type QuestionAudience = z.infer<typeof QuestionAudience>;

export const AskOption = z.strictObject({
  id: StructuredId,
  label: structuredText(80),
  description: structuredText(240).optional(),
});

/**
 * When allowOther is left out, parsing fills in false, so a question takes only its listed options
 * unless it says otherwise.
 */
export const AskQuestion = z.strictObject({
  id: StructuredId,
  prompt: structuredText(512),
  options: z.array(AskOption).min(2).max(4).refine(haveDistinctIds, "duplicate option ids"),
  allowOther: z.boolean().default(false),
});
export type AskQuestion = z.infer<typeof AskQuestion>;

export const AskQuestions = z.array(AskQuestion).min(1).max(4).refine(haveDistinctIds, "duplicate question ids");

/**
 * Has to stay a function declaration: the schemas above use it while the module is still loading,
 * and a const arrow down here would not be initialised yet.
 */
function haveDistinctIds(items: readonly { id: string }[]): boolean {
  return valuesAreUnique(items.map(({ id }) => id));
}

/** Confirmed notes that were offered when the question was asked. */
export const MemoryPreAnswer = z.strictObject({
  notes: z
    .array(
      z.strictObject({
        noteId: z.string().min(1).max(128),
        kind: z.string().min(1).max(32),
        excerpt: z.string().min(1).max(240),
      }),
    )
    .min(1)
    .max(3),
  disclosedAt: z.string().min(1),
});

export const CrewContextDisclosure = z.strictObject({
  items: z
    .array(
      z.strictObject({
        kind: z.enum(["note", "packet"]),
        id: z.string().min(1).max(128),
        standing: z.string().min(1).max(120),
        excerpt: z.string().min(1).max(240),
      }),
    )
    .min(1)
    .max(3),
  disclosedAt: z.string().min(1),
});

/**
 * Spread into both record schemas, so a field added here is admitted by both. The structured
 * record still refuses answer and overrodeMemoryAnswer in its own check, though they are optional
 * here.
 */
const shared = {
  id: z.string().min(1),
  taskId: z.string().min(1),
  jobId: z.string().min(1),
  askedByRole: CrewRole.optional(),
  askedByVendor: z.string().min(1).max(64),
  status: QuestionStatus,
  askedAt: z.string().min(1),
  answeredAt: z.string().min(1).optional(),
  answer: z.string().min(1).max(2000).optional(),
  answeredBy: z.enum(["operator", "superagent"]).optional(),
  answeredByJobId: z.string().min(1).optional(),
  escalatedAt: z.string().min(1).optional(),
  escalationNote: z.string().min(1).max(2000).optional(),
  audience: QuestionAudience.optional(),
  memoryPreAnswer: MemoryPreAnswer.optional(),
  crewContext: CrewContextDisclosure.optional(),
  withdrawnReason: z.enum(["answered_from_memory", "asking_job_ended"]).optional(),
  withdrawnCitedNoteIds: z.array(z.string().min(1).max(128)).max(3).optional(),
  overrodeMemoryAnswer: z.literal(true).optional(),
};

/** A question that is answered in free words. */
export const QuestionRecord = z.strictObject({
  ...shared,
  subject: z.string().min(1).max(120),
  body: z.string().min(1).max(2000),
});
export type QuestionRecord = z.infer<typeof QuestionRecord>;

const recordedAnswer = {
  version: z.literal(2),
  questionSetId: StructuredId,
  questionId: StructuredId,
  audienceRevision: BoundedLine,
  answeringPrincipal: BoundedLine,
  eventId: BoundedLine,
  answeredAt: z.string().min(1),
};
/**
 * Both members are strict, so an answer carries either optionId or otherText; with both or with
 * neither it matches no member.
 */
export const RecordedStructuredAnswer = z.union([
  z.strictObject({ ...recordedAnswer, optionId: StructuredId }),
  z.strictObject({ ...recordedAnswer, otherText: structuredText(2000, true) }),
]);
export type RecordedStructuredAnswer = z.infer<typeof RecordedStructuredAnswer>;

/** A set of up to four questions, each answered by an option or, where allowed, in other words. */
export const StructuredQuestionRecord = z
  .strictObject({
    ...shared,
    version: z.literal(2),
    questionSetId: StructuredId,
    subject: structuredText(120),
    body: structuredText(2000, true),
    questions: AskQuestions,
    audienceBinding: z.strictObject({ principal: BoundedLine, installationId: BoundedLine }),
    audienceRevision: BoundedLine,
    answers: z.record(StructuredId, RecordedStructuredAnswer),
    closureReason: z.literal("expired").optional(),
  })
  .superRefine((record, context) => {
    // Finds the first answer that does not fit its question. The key, the answer's questionId and
    // a question of this set must agree, and so must the set id. An optionId must be among that
    // question's options; otherText needs allowOther. With options "a" and "b", an answer "c"
    // under key "q1" is reported at answers.q1.
    const unbound = Object.entries(record.answers).find(([id, answer]) => {
      const question = record.questions.find((candidate) => candidate.id === id);
      if (!question || answer.questionId !== id || answer.questionSetId !== record.questionSetId) return true;
      return "optionId" in answer
        ? !question.options.some((option) => option.id === answer.optionId)
        : !question.allowOther;
    });
    if (unbound) {
      const message = "answer does not bind to an immutable member";
      context.addIssue({ code: "custom", path: ["answers", unbound[0]], message });
    }
    // Object.hasOwn, because a plain property lookup for a question id like "constructor" would
    // find an inherited member and count as an answer.
    const complete = record.questions.every((question) => Object.hasOwn(record.answers, question.id));
    // An answered set has an answer for each question and an open one lacks at least one; a
    // withdrawn set may be in either condition. With two questions and one answer, "open" passes
    // and "answered" is refused.
    if (
      record.id !== record.questionSetId ||
      (record.status === "answered" && !complete) ||
      (record.status === "open" && complete) ||
      (record.closureReason !== undefined && record.status !== "withdrawn") ||
      record.answer !== undefined ||
      record.overrodeMemoryAnswer !== undefined
    ) {
      context.addIssue({ code: "custom", message: "invalid structured lifecycle" });
    }
  });
export type StructuredQuestionRecord = z.infer<typeof StructuredQuestionRecord>;

/**
 * Strictness tells the two apart: a structured record has keys that QuestionRecord does not know,
 * so the first member refuses it and the second is tried.
 */
export const StoredQuestion = z.union([QuestionRecord, StructuredQuestionRecord]);
export type StoredQuestion = z.infer<typeof StoredQuestion>;
