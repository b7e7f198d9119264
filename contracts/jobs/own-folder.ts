import type { DispatchJob } from "./dispatch-job.ts";

/** Where the job's changes lie, when it works in its task's own copy of the files and not in the operator's. */
export function ownFolderOf({
  executionPath,
  workspacePath,
}: Pick<DispatchJob, "executionPath" | "workspacePath">): string | undefined {
  return executionPath && executionPath !== workspacePath ? executionPath : undefined;
}
