import { createHash, randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { mkdir, rename, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { defaultDataDir } from "@zova/client/data-dir";
import { git } from "./git.ts";

/** Where a task's worktree may lie. Outside of the repository, whose own tools would else find its files twice. */
export function taskWorktreeCandidates(repoRoot: string, taskId: string): string[] {
  if (!/^\w[\w-]{0,127}$/.test(taskId)) throw new Error("The task has no readable id.");
  const repository = `${basename(repoRoot)}-${createHash("sha256").update(repoRoot).digest("hex").slice(0, 8)}`;
  return [join(defaultDataDir(), "worktrees", repository, taskId)];
}

const taskBranch = (taskId: string) => `zova/${taskId}`;

/** The task's own folder with its own branch, made from `base` at the first call. */
export async function addTaskWorktree(repoRoot: string, taskId: string, base = "HEAD"): Promise<string> {
  const [path] = taskWorktreeCandidates(repoRoot, taskId) as [string];
  if (existsSync(join(path, ".git"))) return path;
  await mkdir(dirname(path), { recursive: true, mode: 0o700 });
  // Git remembers a folder that somebody deleted.
  await git(repoRoot, ["worktree", "prune"]);
  const branch = taskBranch(taskId);
  const hasBranch = await git(repoRoot, ["show-ref", "--verify", "--quiet", `refs/heads/${branch}`]).then(
    () => true,
    () => false,
  );
  const { text } = hasBranch
    ? { text: branch }
    : await git(repoRoot, ["rev-parse", "--verify", "--end-of-options", `${base}^{commit}`]);
  const start = hasBranch ? [path, branch] : ["-b", branch, path, text.trim()];
  await git(repoRoot, ["worktree", "add", "--quiet", "--no-checkout", ...start]);
  try {
    await git(path, ["reset", "--quiet", "--hard"], { timeoutMs: 10 * 60_000 });
  } catch (error) {
    await removeTaskWorktree(repoRoot, taskId);
    throw error;
  }
  return path;
}

/** Takes the folder away, with what wasn't committed in it. The branch stays. */
export async function removeTaskWorktree(repoRoot: string, taskId: string): Promise<void> {
  for (const path of taskWorktreeCandidates(repoRoot, taskId)) {
    if (!existsSync(path)) continue;
    // Moved first: a deletion that is cut short leaves no half worktree in its place.
    const aside = `${path}.removed-${randomUUID()}`;
    await rename(path, aside);
    await rm(aside, { recursive: true, force: true });
  }
  await git(repoRoot, ["worktree", "prune"]);
}
