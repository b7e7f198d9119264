/*
 * Picks the folder that a job runs in and, for a job that writes, tells the host the state of the
 * task's worktree. Orchestrators, folders without a commit and readers whose task has no worktree
 * get the job's folder as it is. A writer acquires the checkout first, then reuses or makes the
 * worktree, then sends a disclosure of it; closing the workspace sends a second one. Both
 * disclosures are read from git by comparing the worktree with the repository's HEAD at that
 * moment.
 */
import { existsSync } from "node:fs";
import { join, relative } from "node:path";
import type { CheckoutStageProgress } from "@zova/contracts/jobs/checkout-stage";
import type { WorkspaceDisclosure } from "@zova/contracts/work/checkout";
import { git } from "@zova/core/git";
import { addTaskWorktree, taskWorktreeCandidates } from "@zova/core/task-worktree";
import { jobProfile } from "./job-profile.ts";
import type { JobWork } from "./job-run.ts";

export interface Workspace {
  cwd: string;
  /** A copy of the files that is the task's alone. */
  isOwnTree: boolean;
  /** Tells what the agent left there. */
  close(): Promise<void>;
}

/** The folder that a job works in. Writers get their task's own worktree, so that nobody works in the operator's files. */
export async function openWorkspace(work: JobWork): Promise<Workspace> {
  const { job } = work.assignment;
  const folder = job.workspacePath;
  if (!folder) throw new Error("The job has no folder to work in.");
  const asItIs = { cwd: folder, isOwnTree: false, close: async () => {} };
  if (job.capabilityMode === "orchestrator") return asItIs;
  const repository = await repositoryOf(folder);
  if (!repository) return asItIs;
  // A job may start below the top: for repository /r and folder /r/packages/a this is
  // "packages/a", which is joined to the worktree so that the job starts at the same place in the
  // copy.
  const within = relative(repository, folder);
  // In a linked worktree `.git` is a file and not a folder, so only its existence is tested.
  const tree = taskWorktreeCandidates(repository, job.taskId).find((path) => existsSync(join(path, ".git")));
  const reads = jobProfile(work.assignment).sandbox === "read-only";
  // A reader sees the task's worktree if there is one, but takes no checkout, doesn't count the
  // tree as its own, and reports nothing on closing.
  if (reads) return tree ? { ...asItIs, cwd: join(tree, within) } : asItIs;

  const { ask, host } = work;
  // Comes before the worktree is made: if this fails, nothing has been added to the disk.
  const { checkout } = await ask(() => host.client.acquireCheckout(job.id));
  const materializedPath = tree ?? (await makeWorktree(repository, work));
  const made = { generation: checkout.generation, materializedPath };
  const disclosure = await disclosureOf(materializedPath, repository);
  await ask(() => host.client.materializeCheckout(job.id, { ...made, disclosure }));
  return {
    cwd: join(materializedPath, within),
    isOwnTree: true,
    async close() {
      const left = await disclosureOf(materializedPath, repository);
      await ask(() => host.client.observeCheckoutEnd(job.id, { disclosure: left }));
    },
  };
}

/** Undefined where no worktree can be made: outside of git, and before the first commit. */
async function repositoryOf(folder: string): Promise<string | undefined> {
  try {
    await git(folder, ["rev-parse", "--verify", "--quiet", "HEAD"]);
    return (await git(folder, ["rev-parse", "--show-toplevel"])).text.trimEnd();
  } catch {
    return undefined;
  }
}

async function makeWorktree(repository: string, { assignment, journal }: JobWork): Promise<string> {
  const tell = (progress: Pick<CheckoutStageProgress, "status" | "tail">) => {
    const stage = { stage: "The task's own copy of the files", index: 1, total: 1, ...progress };
    void journal.note({ kind: "checkout.stage", content: JSON.stringify(stage) });
  };
  tell({ status: "started" });
  try {
    const path = await addTaskWorktree(repository, assignment.job.taskId);
    tell({ status: "done" });
    return path;
  } catch (error) {
    // Only the last 200 characters go into the journal; the error itself is thrown on, so opening
    // the workspace still fails.
    tell({ status: "failed", tail: String(error).slice(-200) });
    throw error;
  }
}

async function disclosureOf(path: string, repository: string): Promise<WorkspaceDisclosure> {
  const [status, branch, base] = await Promise.all([
    git(path, ["status", "--porcelain"]),
    git(path, ["rev-parse", "--abbrev-ref", "HEAD"]),
    git(repository, ["rev-parse", "HEAD"]),
  ]);
  // Untracked files start with "??": " M a.ts" counts as dirty, "?? b.ts" as untracked only. The
  // filter drops the empty text after the last newline.
  const changes = status.text.split("\n").filter(Boolean);
  // One commit is enough to know: this prints a hash if the worktree has a commit that the
  // repository's HEAD can't reach, and nothing otherwise.
  const ahead = await git(path, ["rev-list", "--max-count=1", "HEAD", `^${base.text.trim()}`]);
  return {
    dirty: changes.some((line) => !line.startsWith("??")),
    untracked: changes.some((line) => line.startsWith("??")),
    unmerged: ahead.text !== "",
    detached: branch.text.trim() === "HEAD",
  };
}
