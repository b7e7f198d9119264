import { existsSync } from "node:fs";
import { join, relative } from "node:path";
import type { ZovaApiClient } from "@zova/client";
import type { CheckoutStageProgress } from "@zova/contracts/jobs/checkout-stage";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { WorkspaceDisclosure } from "@zova/contracts/work/checkout";
import { git } from "@zova/core/git";
import { addTaskWorktree, taskWorktreeCandidates } from "@zova/core/task-worktree";

interface WorkspaceOptions {
  client: ZovaApiClient;
  job: DispatchJob;
  /** Only who writes needs a working tree of its own. */
  writes: boolean;
  ask<Answer>(call: () => Promise<Answer>): Promise<Answer>;
  onStage(progress: CheckoutStageProgress): void;
}

export interface Workspace {
  cwd: string;
  /** Tells what the agent left there. */
  close(): Promise<void>;
}

/** The folder that a job works in: writers get their task's own worktree, so that nobody works in the operator's files. */
export async function openWorkspace({ client, job, writes, ask, onStage }: WorkspaceOptions): Promise<Workspace> {
  const folder = job.workspacePath;
  if (!folder) throw new Error("The job has no folder to work in.");
  const repository = await repositoryOf(folder);
  if (!repository) return { cwd: folder, close: async () => {} };
  const within = relative(repository, folder);
  const tree = taskWorktreeCandidates(repository, job.taskId).find(existsSync);
  if (!writes) return { cwd: tree ? join(tree, within) : folder, close: async () => {} };

  const { checkout } = await ask(() => client.acquireCheckout(job.id));
  const path = tree ?? (await makeWorktree(repository, job.taskId, onStage));
  const disclosure = await disclosureOf(path, repository);
  const { generation } = checkout;
  await ask(() => client.materializeCheckout(job.id, { generation, materializedPath: path, disclosure }));
  return {
    cwd: join(path, within),
    async close() {
      const left = await disclosureOf(path, repository);
      await ask(() => client.observeCheckoutEnd(job.id, { disclosure: left }));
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

async function makeWorktree(repository: string, taskId: string, onStage: WorkspaceOptions["onStage"]): Promise<string> {
  const stage = { stage: "The task's own copy of the files", index: 1, total: 1 };
  onStage({ ...stage, status: "started" });
  try {
    const path = await addTaskWorktree(repository, taskId);
    onStage({ ...stage, status: "done" });
    return path;
  } catch (error) {
    onStage({ ...stage, status: "failed", tail: String(error).slice(-200) });
    throw error;
  }
}

async function disclosureOf(path: string, repository: string): Promise<WorkspaceDisclosure> {
  const [status, base, branch] = await Promise.all([
    git(path, ["status", "--porcelain", "--branch"]),
    git(repository, ["rev-parse", "HEAD"]),
    git(path, ["rev-parse", "--abbrev-ref", "HEAD"]),
  ]);
  const changes = status.text.split("\n").filter((line) => line && !line.startsWith("##"));
  const ahead = await git(path, ["rev-list", "--max-count=1", "HEAD", `^${base.text.trim()}`]);
  return {
    dirty: changes.some((line) => !line.startsWith("??")),
    untracked: changes.some((line) => line.startsWith("??")),
    unmerged: ahead.text !== "",
    detached: branch.text.trim() === "HEAD",
  };
}
