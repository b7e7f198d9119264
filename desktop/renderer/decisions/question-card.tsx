/*
 * Shows one agent question and sends the operator's answer. A record with a "questions" field is a
 * set: each member still open gets its own options and, where allowed, a text field. Another
 * record gets a single text field. Both text cases share WordsForm, which knows only words, while
 * the card adds the ids that the answer needs. Each form runs its own attempt, so a failure shows
 * beside the input it belongs to.
 */
import type { StoredQuestion, StructuredQuestionRecord } from "@zova/contracts/questions/question-record";
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import { type FormEvent, useId, useState } from "react";
import type { StructuredAnswer } from "../../shared/requests.ts";
import { Button } from "../controls/button.tsx";
import { Label, Textarea } from "../controls/fields.tsx";
import { useAttempt } from "../use-attempt.ts";

const NOT_ARRIVED = "The answer did not arrive. Try again.";

export interface QuestionCardProps {
  question: StoredQuestion;
  online: boolean;
  /** Both fail with a sentence for the operator. */
  onAnswer: (answer: { questionId: string; taskId: string; answer: string }) => Promise<void>;
  /**
   * Used for members of a set, while onAnswer serves the plain question.
   */
  onAnswerSet: (answer: StructuredAnswer) => Promise<void>;
}

export function QuestionCard({ question, online, onAnswer, onAnswerSet }: QuestionCardProps) {
  const { id, taskId, subject, body, askedByVendor } = question;
  // Members with an answer in the record are left out, so a set shrinks as new records arrive.
  // Object.hasOwn counts just the record's own keys, so an id such as "constructor" isn't taken
  // for answered. The audience revision goes back as it stood in the record shown.
  return (
    <article className="question-card">
      <header>
        <h3>{subject}</h3>
        <small>{vendorLabel(askedByVendor)} asks</small>
      </header>
      <p>{body}</p>
      {"questions" in question ? (
        question.questions
          .filter((member) => !Object.hasOwn(question.answers, member.id))
          .map((member) => (
            <MemberQuestion
              key={member.id}
              member={member}
              heading={member.prompt === subject ? undefined : member.prompt}
              online={online}
              onAnswer={(answer) =>
                onAnswerSet({
                  taskId,
                  questionSetId: question.questionSetId,
                  questionId: member.id,
                  audienceRevision: question.audienceRevision,
                  ...answer,
                })
              }
            />
          ))
      ) : (
        <WordsForm
          label="Your answer"
          online={online}
          onAnswer={(answer) => onAnswer({ questionId: id, taskId, answer })}
        />
      )}
    </article>
  );
}

interface MemberProps {
  member: StructuredQuestionRecord["questions"][number];
  /** Absent where the card's own title asks already. */
  heading?: string | undefined;
  online: boolean;
  /**
   * Either an option or free words, never both. The card spreads it into the full answer.
   */
  onAnswer: (answer: { optionId: string } | { otherText: string }) => Promise<void>;
}

function MemberQuestion({ member, heading, online, onAnswer }: MemberProps) {
  // One attempt for each member: sending one answer leaves the other members usable.
  const { busy, fault, run } = useAttempt(NOT_ARRIVED);
  // A disabled fieldset also disables the native controls inside it, so the option buttons need no
  // check of their own, and the text form is locked along with them.
  return (
    <fieldset className="question-member" aria-label={member.prompt} disabled={!online || busy}>
      {heading && <legend>{heading}</legend>}
      <div className="question-options">
        {member.options.map((option) => (
          <Button
            key={option.id}
            title={option.description}
            onClick={() => run(() => onAnswer({ optionId: option.id }))}
          >
            {option.label}
          </Button>
        ))}
      </div>
      {fault && <p role="alert">{fault}</p>}
      {member.allowOther && (
        <WordsForm label="Something else" online={online} onAnswer={(otherText) => onAnswer({ otherText })} />
      )}
    </fieldset>
  );
}

function WordsForm(props: { label: string; online: boolean; onAnswer: (words: string) => Promise<void> }) {
  // Several of these forms can be on the page at once, and each label must point to its own field.
  const id = useId();
  const [words, setWords] = useState("");
  const { busy, fault, run } = useAttempt(NOT_ARRIVED);
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // The words stay in the field, so after a failure they can be sent again without retyping.
    void run(() => props.onAnswer(words.trim()));
  };
  // Blank text keeps the button disabled, by the same trim that is applied on sending. The limit
  // of 2000 counts the text before trimming.
  return (
    <form className="question-words" onSubmit={submit}>
      <Label htmlFor={id}>{props.label}</Label>
      <Textarea id={id} rows={2} maxLength={2000} value={words} onChange={(event) => setWords(event.target.value)} />
      <Button type="submit" disabled={!props.online || busy || !words.trim()}>
        Answer
      </Button>
      {fault && <p role="alert">{fault}</p>}
    </form>
  );
}
