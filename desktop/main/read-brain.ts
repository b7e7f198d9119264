/*
 * Collects one snapshot of the brain for the windows. `readBrain` starts its reads together,
 * `orElse` turns a failed optional one into a fallback, and `awaitAll` gives the answers back
 * under their names.
 */
import { GRAPH_MIRROR_FAILED_EVENT_KIND } from "@zova/contracts/events/lane-event";
import type { AttentionSource } from "../lib/os-attention.ts";
import type { Desktop } from "./context.ts";

/**
 * Taken from the function itself, so a read added there shows up in this type without further
 * work.
 */
export type BrainAnswers = Awaited<ReturnType<typeof readBrain>>;

/**
 * All that the windows show of the brain, read at the same time. Only the fleet, the chats and the tasks are needed;
 * anything else that can't be read counts as empty, and as unknown where somebody waits for it.
 */
export async function readBrain({ client, consent, selection }: Desktop) {
  // Awaited on its own before the reads start, and not wrapped: if it rejects, there is no
  // snapshot.
  await consent.refresh();
  const { chatId } = selection;
  const incompleteSources = new Set<AttentionSource>();
  const orElse = async <Value, Fallback>(read: Promise<Value>, fallback: Fallback, source?: AttentionSource) => {
    try {
      // The `await` matters: a bare `return read` would let the rejection pass by this `catch`.
      return await read;
    } catch {
      // If pending approvals can't be read, the list is empty and "approvals" is noted here, so
      // that nobody takes it for "none waiting". Loop runs name no source and just become empty.
      if (source) incompleteSources.add(source);
      return fallback;
    }
  };

  const answers = await awaitAll({
    fleet: client.getFleet(),
    chats: client.listChats(),
    tasks: client.listTasks(),
    archivedChats: orElse(client.listChats({ status: "archived" }), []),
    approvals: orElse(client.listPendingApprovals(), [], "approvals"),
    openQuestions: orElse(
      client.listOpenQuestions({ liveOnly: true, audience: "human", structured: true }),
      null,
      "questions",
    ),
    latestJobs: orElse(client.listDispatchJobs({ latest: true, limit: 24 }), []),
    activeJobs: orElse(client.listDispatchJobs({ activeOnly: true, limit: 200 }), [], "jobs"),
    workflowRuns: orElse(client.listWorkflowRuns(), [], "workflowRuns"),
    loopRuns: orElse(client.listLoopRuns(), []),
    schedules: orElse(client.listSchedules(), []),
    fleetResizer: orElse(client.getFleetResizer(), null),
    runner: orElse(client.getRunner(), null),
    auditEvents: chatId ? orElse(client.listRecentEvents({ chatId, limit: 50 }), []) : [],
    failedMirrors: orElse(client.listRecentEvents({ kind: GRAPH_MIRROR_FAILED_EVENT_KIND, limit: 1 }), []),
    activeReceipts: orElse(client.listReceipts({ activeOnly: true }), []),
    github: orElse(client.getGitHubStatus(), null),
  });
  // Read only after the wait, since failing reads fill the set until then.
  return { ...answers, incompleteSources: [...incompleteSources] };
}

/**
 * `Object.keys` and `Object.values` have the same order, so an index joins name and answer. A
 * plain value, such as the `[]` for no chat, passes through `Promise.all` as it is.
 */
async function awaitAll<Reads extends Record<string, unknown>>(reads: Reads) {
  const answers = await Promise.all(Object.values(reads));
  const named = Object.keys(reads).map((name, index) => [name, answers[index]]);
  return Object.fromEntries(named) as { [Name in keyof Reads]: Awaited<Reads[Name]> };
}
