/*
 * Lists the agents working for one chat under a toggle that shows their number. Whether the list
 * is folded is remembered per chat in storage, while the jobs themselves come from the caller and
 * are drawn as they are.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { goalOf } from "@zova/contracts/jobs/goal-of";
import { useState } from "react";
import { ChevronGlyph } from "../controls/icons.tsx";
import { countOf } from "../count-of.ts";
import { jobActivity } from "../jobs/job-activity.ts";
import { paintJobStatus } from "../jobs/job-status.ts";
import { readStored, writeStored } from "../storage.ts";
import { elapsedAgentTime } from "../time/elapsed-time.ts";
import { useMinute } from "../time/use-minute.ts";
import { VendorIcon } from "../vendors/vendor-icon.tsx";
import "./mission-agent-rows.css";

export interface MissionAgentRowsProps {
  chatId: string;
  /** The chat's own that run or wait for their turn. */
  jobs: readonly DispatchJob[];
  onOpenJob: (jobId: string) => void;
}

/** Who works for a chat right now. Mount it with the chat's id as its key. */
export function MissionAgentRows({ chatId, jobs, onOpenJob }: MissionAgentRowsProps) {
  const foldKey = `zova:mission-agents:collapsed:${chatId}`;
  // Storage is read once, on mount. Without a remount for another chat, the fold of the previous
  // one would stay on screen and be saved under the new key. Anything but "true", a missing entry
  // included, means unfolded.
  const [folded, setFolded] = useState(() => readStored(foldKey) === "true");
  if (jobs.length === 0) return null;

  const toggle = () => {
    setFolded(!folded);
    // Writes the same negated value that the state gets; reading `folded` after the setter would
    // still give the old one.
    writeStored(foldKey, String(!folded));
  };
  return (
    <div className="mission-agents">
      <button type="button" className="mission-agents-toggle" aria-expanded={!folded} onClick={toggle}>
        <ChevronGlyph size={11} />
        {countOf(jobs.length, "agent")}
      </button>
      {!folded && jobs.map((job) => <AgentRow key={job.id} job={job} onOpen={() => onOpenJob(job.id)} />)}
    </div>
  );
}

function AgentRow({ job, onOpen }: { job: DispatchJob; onOpen: () => void }) {
  // The end point of the elapsed time. The start is `startedAt`, or `createdAt` for a job that has
  // not started, so a queued job shows how long it has waited.
  const now = useMinute();
  // An empty activity falls through to "Queued" or to the general word for working, so the row and
  // its label are not left blank.
  const activity = jobActivity(job) || (job.status === "queued" ? "Queued" : paintJobStatus("working").word);
  // Appears only in the tooltip, above the activity; without a goal the tooltip holds the activity
  // alone.
  const task = goalOf(job.brief);
  return (
    <button
      type="button"
      className="mission-agent-row"
      aria-label={`Open ${job.vendor} agent, ${activity}`}
      onClick={onOpen}
    >
      <VendorIcon vendor={job.vendor} />
      <span className="mission-agent-activity" title={task ? `${task}\n${activity}` : activity}>
        {activity}
      </span>
      {job.waitingApproval && (
        <span className="mission-agent-gate" role="img" aria-label="Waiting for approval">
          ▲
        </span>
      )}
      <time className="mission-agent-elapsed" title="Elapsed time">
        {elapsedAgentTime(job.startedAt ?? job.createdAt, now)}
      </time>
    </button>
  );
}
