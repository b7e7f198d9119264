/*
 * Finds one job and its approval in the shared desktop state by the job's id, and hands them to
 * the view with the actions for stopping and reviewing.
 */
import { JobView } from "../jobs/job-view.tsx";
import { applied } from "./create-app.ts";
import { reviewApproval } from "./decision-actions.ts";
import { navigate } from "./navigation.ts";
import { useApp, useAppState } from "./use-app.ts";

/** An agent at work, joined to what can be done about it. */
export function JobScreen({ jobId }: { jobId: string }) {
  const app = useApp();
  const job = useAppState(({ desktop }) => desktop?.dispatchJobs.find(({ id }) => id === jobId));
  // The first approval that names this job is taken. Without one, the review button leads to the
  // control panel instead of a dialog.
  const approval = useAppState(({ desktop }) => desktop?.approvals.find((one) => one.jobId === jobId));
  // The job can drop out of the desktop state while its tab is still open; then nothing is drawn.
  if (!job) return null;
  return (
    <JobView
      job={job}
      onStop={() => applied(app, app.zova.interruptDispatch(jobId))}
      onReviewApproval={() => (approval ? reviewApproval(app, approval.id) : navigate(app, "control"))}
    />
  );
}
