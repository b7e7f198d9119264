/*
 * Lets an agent wait until a kind of message is in its inbox or another agent is in one of the
 * given states. The condition is a question to the store, and a topic tells when it is worth
 * asking again.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { PeerWaitCondition } from "@zova/contracts/work/live-agents";
import { getJob } from "../jobs/jobs.ts";
import { listOpenWhere } from "../questions/questions.ts";
import type { Store } from "../storage/store.ts";
import { type Wait, waitUntil } from "../storage/wait-until.ts";
import { topicOf } from "../streams/streams.ts";
import type { CrewMember } from "./crew-member.ts";
import { hasUnread, peersTopic, requireReachable } from "./messages.ts";

type PeerState = Extract<PeerWaitCondition, { kind: "peer_state" }>["states"][number];

/** Answers whether it came to that within the time. */
export function waitForPeer(
  store: Store,
  member: CrewMember,
  condition: PeerWaitCondition,
  wait: Wait,
): Promise<boolean> {
  // Checked before the wait starts: a job outside the member's chat is refused at once.
  if (condition.kind === "peer_state") requireReachable(store, member, { kind: "job", jobId: condition.jobId });
  const isMet = () =>
    condition.kind === "inbox_kind"
      ? hasUnread(store, member.id, condition.messageKind)
      : condition.states.includes(stateOf(store, getJob(store, condition.jobId)));
  // An agent that gets blocked, goes on or ends says so in its stream.
  const topic = condition.kind === "inbox_kind" ? peersTopic(member.chatId) : topicOf({ runId: condition.jobId });
  return waitUntil(store, topic, isMet, wait);
}

/**
 * Any end other than "done" counts as failed. A running job is blocked while it waits for an
 * approval or has an open question, whoever that is for.
 */
function stateOf(store: Store, { id, status, waitingApproval }: DispatchJob): PeerState {
  if (status === "queued") return "idle";
  if (status !== "running") return status === "done" ? "done" : "failed";
  return waitingApproval || listOpenWhere(store, { job_id: id }).length > 0 ? "blocked" : "working";
}
