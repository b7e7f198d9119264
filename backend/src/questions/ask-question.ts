/*
 * Stores what an agent asks and settles who is to answer: a running orchestrator of the chat or
 * the human operator. A question goes to an orchestrator only if another job can take that part.
 * That may stop being true later, so the end of each job is watched, and questions left without an
 * orchestrator are handed to the operator. Loading this module registers that hook.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { QuestionAsk } from "@zova/contracts/questions/question-ask";
import type { QuestionAudience, StoredQuestion } from "@zova/contracts/questions/question-record";
import { CrewRole } from "@zova/contracts/roles/crew-role";
import { isCoordinatorCapabilityMode } from "@zova/contracts/tools/tiers";
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import { refuse } from "../http/refusal.ts";
import { onJobEnded } from "../jobs/end-job.ts";
import type { Store } from "../storage/store.ts";
import { withoutSecrets } from "../storage/without-secrets.ts";
import { appendChunks } from "../streams/streams.ts";
import { changeQuestion, getQuestion, insertQuestion, listOpenWhere, withdrawQuestionsOfJob } from "./questions.ts";

const MOST_OPEN = 20;

export function askQuestion(
  store: Store,
  job: DispatchJob,
  ask: QuestionAsk,
  wanted: QuestionAudience,
): StoredQuestion {
  // Counts the open questions of this job for either audience: with 20 open, the next is refused
  // until one is answered or withdrawn.
  if (listOpenWhere(store, { job_id: job.id }).length >= MOST_OPEN) {
    refuse(409, "question.too_many", `This agent already waits for ${MOST_OPEN} answers.`);
  }
  const id = store.newId();
  const audience: QuestionAudience = wanted === "superagent" && hasOrchestrator(store, job) ? "superagent" : "human";
  // A role that is missing or unknown to the schema gives undefined here and is then left out,
  // instead of failing the question.
  const role = CrewRole.safeParse(job.role).data;
  const asked = {
    id,
    taskId: job.taskId,
    jobId: job.id,
    askedByVendor: job.vendor,
    ...(role && { askedByRole: role }),
    status: "open" as const,
    audience,
    askedAt: store.now(),
  };
  const set = {
    questionSetId: id,
    audienceBinding: bindingOf(audience),
    audienceRevision: "1",
    answers: {},
  };
  const words = withoutSecrets(ask);
  // Only a set gets the extra fields. They are spread last, so an ask can't bring its own revision
  // or answers.
  insertQuestion(store, "version" in words ? { ...asked, ...words, ...set } : { ...asked, ...words }, job.chatId);
  const content = `[question.asked] ${vendorLabel(job.vendor)} has a question`;
  appendChunks(store, job.taskId, [{ kind: "gate", content, laneId: job.vendor }], job.id);
  return getQuestion(store, id);
}

/** Whether somebody else than the operator could answer. */
function hasOrchestrator(store: Store, { id, chatId, capabilityMode }: DispatchJob): boolean {
  // An orchestrator's own question goes to the human, even if another orchestrator is running.
  if (isCoordinatorCapabilityMode(capabilityMode)) return false;
  const sql = `SELECT 1 FROM dispatch_jobs WHERE chat_id = ? AND id <> ? AND status = 'running'
    AND capability_mode IN ('orchestrator', 'attached-coordinator')`;
  return store.get(sql, [chatId, id]) !== undefined;
}

onJobEnded((store, job) => {
  // The ended job's own questions are withdrawn first, so that they are no longer open when the
  // rest is passed on.
  withdrawQuestionsOfJob(store, job.id);
  passQuestionsOn(store, job);
});

/** With the chat's last orchestrator goes the only one, besides the operator, who could answer. */
function passQuestionsOn(store: Store, ended: DispatchJob): void {
  if (ended.chatId === null || !isCoordinatorCapabilityMode(ended.capabilityMode)) return;
  // The mode is cleared for this call because hasOrchestrator answers false at once for a
  // coordinator. Otherwise the questions would go to the operator even while another orchestrator
  // of the chat is still running.
  if (hasOrchestrator(store, { ...ended, capabilityMode: null })) return;
  for (const question of listOpenWhere(store, { chat_id: ended.chatId, audience: "superagent" })) {
    handToOperator(store, question);
  }
}

/** Who saw a set before has to look again: its revision moves. */
export function handToOperator(store: Store, question: StoredQuestion, note?: string): StoredQuestion {
  // An answer given for revision "1" is refused as moved once the set is at "2". A plain question
  // has no revision and only changes its audience.
  return changeQuestion(store, question.id, {
    audience: "human",
    escalatedAt: store.now(),
    ...(note && { escalationNote: note }),
    ...("version" in question && {
      audienceBinding: bindingOf("human"),
      audienceRevision: String(Number(question.audienceRevision) + 1),
    }),
  });
}

function bindingOf(audience: QuestionAudience) {
  return { principal: audience === "human" ? "operator" : "superagent", installationId: "local" };
}
