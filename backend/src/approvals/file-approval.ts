import { randomBytes } from "node:crypto";
import type { ApprovalEvidence } from "@zova/contracts/approvals/approval-evidence";
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import { type GateTag, writeGateTag } from "@zova/contracts/gates/gate-tag";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { PERMISSION_REQUEST_WINDOW_MS } from "@zova/contracts/permission/request";
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import { recordEvent } from "../events/events.ts";
import type { Store } from "../storage/store.ts";
import { withoutSecrets } from "../storage/without-secrets.ts";
import { appendChunks } from "../streams/streams.ts";
import { getApproval } from "./approvals.ts";

interface NewApproval {
  kind: ApprovalRecord["kind"];
  /** The job that asks; the approval belongs to its task and chat. */
  job: DispatchJob;
  reason: string;
  evidence?: Record<string, unknown> | undefined;
  /** What an approval carries out. */
  gate?: Exclude<GateTag, { action: "other" }>;
  /** The one tool call that it permits. */
  call?: { toolName: string; evidence: ApprovalEvidence };
}

const words: Record<ApprovalRecord["kind"], string> = {
  merge: "merge its work",
  gate: "go on",
  command: "use a tool",
  deploy: "deploy",
  dangerous_action: "do something risky",
};

/** Puts a question before the operator: in the inbox, in the job's stream and in the trail. */
export function fileApproval(store: Store, { kind, job, reason, evidence, gate, call }: NewApproval): ApprovalRecord {
  const id = store.newId();
  const shown = call?.evidence ?? withoutSecrets(evidence ?? null);
  store.insert("approvals", {
    id,
    kind,
    status: "pending",
    task_id: job.taskId,
    chat_id: job.chatId,
    job_id: job.id,
    requested_by: job.vendor,
    reason: withoutSecrets(reason),
    gate_action: gate?.action ?? null,
    gate_tag: gate ? writeGateTag(gate) : null,
    evidence: shown ? JSON.stringify(shown) : null,
    created_at: store.now(),
    ...(call && {
      tool_name: call.toolName,
      payload_digest: call.evidence.payloadDigest ?? null,
      // A job's agent is started once: no later session could take over the permission.
      session_generation: 1,
      nonce: randomBytes(16).toString("hex"),
      expires_at: store.now(PERMISSION_REQUEST_WINDOW_MS),
    }),
  });
  const message = `${vendorLabel(job.vendor)} asks to ${words[kind]}`;
  recordEvent(store, {
    kind: "approval.requested",
    laneId: job.vendor,
    message,
    taskId: job.taskId,
    chatId: job.chatId,
    jobId: job.id,
    metadata: { approvalId: id },
  });
  const content = `[approval.requested] ${message}`;
  appendChunks(store, job.taskId, [{ kind: "gate", content, laneId: job.vendor }], job.id);
  return getApproval(store, id);
}
