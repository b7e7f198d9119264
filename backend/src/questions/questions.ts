import type { QuestionAudience, StoredQuestion } from "@zova/contracts/questions/question-record";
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

export interface QuestionQuery {
  chatId?: string | undefined;
  taskId?: string | undefined;
  audience?: QuestionAudience | undefined;
  liveOnly: boolean;
  structured: boolean;
}

const MOST_QUESTIONS = 100;

export function listOpenQuestions(store: Store, { chatId, taskId, audience, liveOnly, structured }: QuestionQuery) {
  const { condition, values } = where({ status: "open", chat_id: chatId, task_id: taskId, audience });
  const open = `FROM question_sets WHERE ${condition} ${
    liveOnly ? "AND job_id IN (SELECT id FROM dispatch_jobs WHERE status = 'running')" : ""
  }`;
  const rows = store.all<QuestionRow>(
    `SELECT id, version, task_id AS taskId, job_id AS jobId, status, audience, asked_at AS askedAt, record
     ${open} ${structured ? "" : "AND version = 1"} ORDER BY id DESC LIMIT ${MOST_QUESTIONS + 1}`,
    values,
  );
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

export function withdrawQuestionsOfChat(store: Store, chatId: string): void {
  store.run("UPDATE question_sets SET status = 'withdrawn', closed_at = ? WHERE chat_id = ? AND status = 'open'", [
    store.now(),
    chatId,
  ]);
}

function questionOf({ record, version, ...columns }: QuestionRow): StoredQuestion {
  const set = version === 2 && { version, questionSetId: columns.id };
  return { ...JSON.parse(record), ...columns, ...set };
}
