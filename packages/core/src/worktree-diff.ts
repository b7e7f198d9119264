import { copyFile, mkdtemp, rm, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { type GitOutput, git } from "./git.ts";

/** What a repository without a commit is compared with. */
const EMPTY_TREE = "4b825dc642cb6eb9a060e54bf8d69288fbee4904";

interface FileChange {
  path: string;
  additions: number;
  deletions: number;
  binary: boolean;
}

/** The files that differ from the last commit, or from `baseRef`. New files count, ignored ones don't. */
export async function worktreeChangedFiles(path: string, baseRef?: string): Promise<string[]> {
  const { text } = await diff(path, ["--name-only", "-z", "--no-renames"], baseRef);
  return text.split("\0").filter(Boolean);
}

export async function worktreeDiffStat(path: string, baseRef?: string): Promise<string> {
  return (await diff(path, ["--stat"], baseRef)).text.trimEnd();
}

export async function worktreeNumstat(path: string, baseRef?: string): Promise<FileChange[]> {
  const { text } = await diff(path, ["--numstat", "-z", "--no-renames"], baseRef);
  return text
    .split("\0")
    .filter(Boolean)
    .map((line) => {
      const [additions = "", deletions = "", ...name] = line.split("\t");
      // A file that isn't text has no lines to count.
      const binary = additions === "-";
      return { path: name.join("\t"), additions: Number(additions) || 0, deletions: Number(deletions) || 0, binary };
    });
}

export async function worktreeDiff(
  path: string,
  { maxBytes, baseRef }: { maxBytes: number; baseRef?: string },
): Promise<{ text: string; truncated: boolean; totalBytes: number }> {
  const { text, totalBytes } = await diff(path, [], baseRef, maxBytes);
  return { text, truncated: totalBytes > maxBytes, totalBytes };
}

/** The commit from which a worktree went its own way. Compared with it, what was committed since counts as changed too. */
export async function branchingPoint(worktree: string, original: string): Promise<string> {
  const { text: head } = await git(original, ["rev-parse", "HEAD"]);
  return (await git(worktree, ["merge-base", "HEAD", head.trim()])).text.trim();
}

async function diff(path: string, options: string[], baseRef?: string, maxBytes?: number): Promise<GitOutput> {
  const base = await baseOf(path, baseRef);
  const scratch = await mkdtemp(join(tmpdir(), "zova-index-"));
  try {
    // Git leaves new files out until they are in an index: in this copy of it they are.
    const env = { GIT_INDEX_FILE: join(scratch, "index") };
    const index = resolve(path, (await git(path, ["rev-parse", "--git-path", "index"])).text.trimEnd());
    // Before the first commit there is none. A pipe in its place would never end.
    const isFile = await stat(index).then(
      (found) => found.isFile(),
      () => false,
    );
    if (isFile) await copyFile(index, env.GIT_INDEX_FILE);
    await git(path, ["add", "--intent-to-add", "--", ":/", ...(await withoutSubmodules(path, env))], { env });
    return await git(path, ["diff", "--no-ext-diff", "--no-textconv", ...options, base, "--"], { env, maxBytes });
  } finally {
    await rm(scratch, { recursive: true, force: true });
  }
}

/** Git would look for changes within them, in the way that their own configuration says. */
async function withoutSubmodules(path: string, env: Record<string, string>): Promise<string[]> {
  const { text } = await git(path, ["ls-files", "--stage", "--full-name", "-z", "--", ":/"], { env });
  const submodules = text.split("\0").filter((entry) => entry.startsWith("160000 "));
  return submodules.map((entry) => `:(top,exclude,literal)${entry.slice(entry.indexOf("\t") + 1)}`);
}

async function baseOf(path: string, baseRef: string | undefined): Promise<string> {
  if (baseRef === undefined) {
    return git(path, ["rev-parse", "--verify", "HEAD"]).then(
      ({ text }) => text.trim(),
      () => EMPTY_TREE,
    );
  }
  if (!/^[0-9a-f]{7,64}$/i.test(baseRef)) throw new Error("The commit to compare with has no readable id.");
  return baseRef;
}
