import { z } from "zod";
import { carriesDangerous, structuredText } from "../base/dangerous-text.ts";
import { trimmedText } from "../base/forms.ts";
import { AskQuestions, BoundedLine, StructuredId } from "./question-record.ts";

const ASK_MAX_BYTES = 32 * 1024;

/** A question that is answered in free words. */
export const AskText = z.strictObject({
  subject: trimmedText(120).refine(
    (text) => !carriesDangerous(text),
    "subject must be one line of plain text: no control, bidi, or invisible format characters",
  ),
  body: trimmedText(2000).refine(
    (text) => !carriesDangerous(text, "\n\t"),
    "body admits newlines and tabs only — no other control, bidi, or invisible format characters",
  ),
});

export const StructuredAsk = z
  .strictObject({
    version: z.literal(2),
    subject: structuredText(120),
    body: structuredText(2000, true),
    questions: AskQuestions,
  })
  .refine(
    (ask) => new TextEncoder().encode(JSON.stringify(ask)).length <= ASK_MAX_BYTES,
    "structured ask exceeds 32 KiB",
  );

export const QuestionAsk = z.union([AskText, StructuredAsk]);
export type QuestionAsk = z.infer<typeof QuestionAsk>;

const binding = {
  version: z.literal(2),
  questionSetId: StructuredId,
  questionId: StructuredId,
  /** Of the set as the answering one saw it. */
  audienceRevision: BoundedLine,
  preempt: z.literal(true).optional(),
};

/** The answer to one member of a set. */
export const StructuredAnswerSubmit = z.union([
  z.strictObject({ ...binding, optionId: StructuredId }),
  z.strictObject({ ...binding, otherText: structuredText(2000, true) }),
]);
export type StructuredAnswerSubmit = z.infer<typeof StructuredAnswerSubmit>;

/** Why the asker takes a question back; empty when it says nothing. */
export const QuestionWithdrawal = z.union([
  z.strictObject({}),
  z.strictObject({
    reason: z.literal("answered_from_memory"),
    citedNoteIds: z.array(z.string().min(1).max(128)).min(1).max(3),
  }),
]);
export type QuestionWithdrawal = z.infer<typeof QuestionWithdrawal>;
