/*
 * Shows one dispatched job: a header with vendor, task, status and elapsed time, then its folder,
 * a pending decision and the chat log. The job comes in as a prop, while its messages are read by
 * `useJobHistory` from the job's id. Whether the job is active controls the elapsed time, the stop
 * button and the running state of the log. The terminal mode, worked out from the job and its
 * history, supplies either a replay note for the header or the reason shown in an empty log.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { ownFolderOf } from "@zova/contracts/jobs/own-folder";
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import { ChatLog } from "../chat/chat-log.tsx";
import { Badge } from "../controls/badge.tsx";
import { Button } from "../controls/button.tsx";
import { CopyButton } from "../controls/copy-button.tsx";
import { HelpTip } from "../controls/help-tip.tsx";
import { IconStop } from "../controls/icons.tsx";
import { agentTerminalModeNote, resolveAgentTerminalMode } from "../terminals/agent-tabs.ts";
import { elapsedAgentTime } from "../time/elapsed-time.ts";
import { useMinute } from "../time/use-minute.ts";
import { useAttempt } from "../use-attempt.ts";
import { VendorIcon } from "../vendors/vendor-icon.tsx";
import { jobActivity } from "./job-activity.ts";
import { isActiveJob, JOB_END_WORDS, paintJobStatus } from "./job-status.ts";
import { useJobHistory } from "./use-job-history.ts";
import "./job-view.css";

export interface JobViewProps {
  job: DispatchJob;
  /** Fails with a sentence for the operator. */
  onStop: () => Promise<unknown>;
  /**
   * Called from the button that shows while `waitingApproval` is set. The decision itself is taken
   * by whoever handles this call.
   */
  onReviewApproval: () => void;
}

/** One worker at its task: it is watched here, and led from the chat. Mount it with the job's id as its key. */
export function JobView({ job, onStop, onReviewApproval }: JobViewProps) {
  const { history, loading, lagLabel } = useJobHistory(job.id);
  const now = useMinute();
  // Two flags disable the stop button one after the other: `stop.busy` while the call runs, then
  // `job.interruptRequested` until the job is no longer active and the button goes away.
  const stop = useAttempt("The agent could not be stopped.");
  const active = isActiveJob(job);
  const folder = ownFolderOf(job);
  // No live session is passed here, so the mode rests on the job, the last sequence number read
  // and whether the first read is still pending.
  const mode = resolveAgentTerminalMode({ job, liveSessionId: null, recordedChunks: history.lastSeq, loading });
  return (
    <section className="job-view" aria-label={`${vendorLabel(job.vendor)} agent`}>
      <header>
        <VendorIcon vendor={job.vendor} size={20} />
        <div className="job-view-task">
          <h1>{vendorLabel(job.vendor)}</h1>
          <p title={job.brief}>{job.brief || "No task text was given."}</p>
        </div>
        <JobBadge job={job} />
        {mode.kind === "replay" && (
          <HelpTip label={mode.label} align="end">
            {agentTerminalModeNote(mode, vendorLabel(job.vendor))}
          </HelpTip>
        )}
        <time title="Elapsed time">{active && elapsedAgentTime(job.startedAt ?? job.createdAt, now)}</time>
        {active && (
          <Button size="sm" disabled={job.interruptRequested || stop.busy} onClick={() => stop.run(onStop)}>
            <IconStop size={13} />
            {job.interruptRequested ? "Stopping…" : "Stop agent"}
          </Button>
        )}
      </header>
      {stop.fault && <p role="alert">{stop.fault}</p>}
      {folder && (
        <p className="job-view-folder">
          <span title={folder}>
            Works in a copy of your files: <code>{folder}</code>
          </span>
          <CopyButton text={folder} what="the folder" />
        </p>
      )}
      {job.waitingApproval && (
        <p className="job-view-gate" role="status">
          This agent waits for your decision.
          <Button size="sm" onClick={onReviewApproval}>
            Review
          </Button>
        </p>
      )}
      <ChatLog
        history={history.messages}
        live={[]}
        running={active}
        lagLabel={lagLabel}
        empty={
          mode.kind === "unavailable" && (
            <p className="job-view-empty">
              <strong>{mode.label}</strong> {mode.reason}
            </p>
          )
        }
      />
    </section>
  );
}

/**
 * The order of the checks matters: a job that runs but waits for approval shows the warning, not
 * its activity. An empty activity falls back to the word for working. What gets past the queued
 * and running checks is looked up in `JOB_END_WORDS`, so a new status that isn't an end needs its
 * own branch before the last line.
 */
function JobBadge({ job }: { job: DispatchJob }) {
  if (job.waitingApproval) return <Badge tone="warn">{paintJobStatus("awaiting-approval").word}</Badge>;
  if (job.status === "queued") return <Badge>Queued</Badge>;
  if (job.status === "running") return <Badge tone="ready">{jobActivity(job) || paintJobStatus("working").word}</Badge>;
  return <Badge tone={job.status === "failed" ? "danger" : "neutral"}>{JOB_END_WORDS[job.status]}</Badge>;
}
