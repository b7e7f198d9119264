/*
 * Keeps questions as rows of question_sets, with the searchable fields in columns and everything
 * else as JSON in record. insertQuestion splits a question into the two, and questionOf, through
 * which the reads pass, joins them again. Changes go through changeQuestion, which touches open
 * rows only, announces the question's topic and reads the result back. The two withdraw functions
 * find their open questions with listOpenWhere and change them one by one.
 */
import type { QuestionAudience, StoredQuestion } from "@zova/contracts/questions/question-record";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import { where } from "../storage/where.ts";

interface QuestionRow {
  id: string;
  version: 1 | 2;
  taskId: string;
  jobId: string;
  status: StoredQuestion["status"];
  audience: QuestionAudience;
  askedAt: string;
  record: string;
}

interface QuestionQuery {
  chatId?: string | undefined;
  taskId?: string | undefined;
  audience?: QuestionAudience | undefined;
  liveOnly: boolean;
  structured: boolean;
}

const MOST_QUESTIONS = 100;
const columns = "id, version, task_id AS taskId, job_id AS jobId, status, audience, asked_at AS askedAt, record";

export function getQuestion(store: Store, questionId: string): StoredQuestion {
  const row = store.get<QuestionRow>(`SELECT ${columns} FROM question_sets WHERE id = ?`, [questionId]);
  return row ? questionOf(row) : refuse(404, "question.not_found", "This question doesn't exist.");
}

export function listOpenQuestions(store: Store, { chatId, taskId, audience, liveOnly, structured }: QuestionQuery) {
  const { condition, values } = where({ status: "open", chat_id: chatId, task_id: taskId, audience });
  const open = `FROM question_sets WHERE ${condition} ${
    liveOnly ? "AND job_id IN (SELECT id FROM dispatch_jobs WHERE status = 'running')" : ""
  }`;
  // One row more than the limit is asked for, so that truncated is known without a second count:
  // 101 rows found means 100 are returned and truncated is true.
  const rows = store.all<QuestionRow>(
    `SELECT ${columns} ${open} ${structured ? "" : "AND version = 1"} ORDER BY id DESC LIMIT ${MOST_QUESTIONS + 1}`,
    values,
  );
  // A caller without structured gets version 1 only, and is told how many version 2 sets meet the
  // same conditions. This count isn't capped as the list is.
  const hidden = structured
    ? 0
    : store.get<{ count: number }>(`SELECT count(*) AS count ${open} AND version = 2`, values);
  return {
    questions: rows.slice(0, MOST_QUESTIONS).map(questionOf),
    truncated: rows.length > MOST_QUESTIONS,
    coverage: "available" as const,
    unsupportedPendingCount: hidden ? hidden.count : 0,
  };
}

export function insertQuestion(store: Store, question: StoredQuestion, chatId: string | null): void {
  const { id, taskId, jobId, status, audience, askedAt, ...rest } = question;
  // The 1 stands only when the question brings no version of its own, since rest is spread after
  // it. questionSetId stays out of the record because questionOf rebuilds it from the row's id.
  const { version, questionSetId, ...record } = { version: 1, questionSetId: id, ...rest };
  store.insert("question_sets", {
    id,
    version,
    task_id: taskId,
    chat_id: chatId,
    job_id: jobId,
    audience: audience ?? "human",
    status,
    record: JSON.stringify(record),
    asked_at: askedAt,
  });
}

/** Announced with everything that happens to the question. */
export function questionTopic(questionId: string): string {
  return `question ${questionId}`;
}

type Change = Partial<Pick<StoredQuestion, "status" | "audience">> & Record<string, unknown>;

/** Answers the changed question. Only an open one changes. */
export function changeQuestion(
  store: Store,
  questionId: string,
  { status, audience, ...members }: Change,
): StoredQuestion {
  // A null status or audience keeps the old value, and closed_at gets a time only when a status is
  // given. json_patch merges the members into the record; a member given as null is removed from
  // it.
  store.run(
    `UPDATE question_sets SET status = coalesce(@status, status), audience = coalesce(@audience, audience),
       closed_at = @closedAt, record = json_patch(record, @members) WHERE id = @questionId AND status = 'open'`,
    {
      questionId,
      status: status ?? null,
      audience: audience ?? null,
      closedAt: status ? store.now() : null,
      members: JSON.stringify(members),
    },
  );
  store.announce(questionTopic(questionId));
  return getQuestion(store, questionId);
}

export function withdrawQuestionsOfChat(store: Store, chatId: string): void {
  for (const { id } of listOpenWhere(store, { chat_id: chatId })) changeQuestion(store, id, { status: "withdrawn" });
}

export function withdrawQuestionsOfJob(store: Store, jobId: string): void {
  for (const { id } of listOpenWhere(store, { job_id: jobId })) {
    changeQuestion(store, id, { status: "withdrawn", withdrawnReason: "asking_job_ended" });
  }
}

export function listOpenWhere(store: Store, given: Readonly<Record<string, string>>): StoredQuestion[] {
  // status comes last, so a status in given can't widen the search beyond open questions.
  const { condition, values } = where({ ...given, status: "open" });
  return store
    .all<QuestionRow>(`SELECT ${columns} FROM question_sets WHERE ${condition} ORDER BY id`, values)
    .map(questionOf);
}

function questionOf({ record, version, ...columns }: QuestionRow): StoredQuestion {
  // For version 1 this is false, and spreading false adds nothing. The columns are spread after
  // the record, so they win over equal names in it.
  const set = version === 2 && { version, questionSetId: columns.id };
  return { ...JSON.parse(record), ...columns, ...set };
}
