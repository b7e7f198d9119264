import { execFileSync } from "node:child_process";
import { appendFileSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { git } from "./git.ts";
import { addTaskWorktree, removeTaskWorktree, taskWorktreeCandidates } from "./task-worktree.ts";
import { worktreeChangedFiles, worktreeDiff, worktreeDiffStat, worktreeNumstat } from "./worktree-diff.ts";

let repository: string;

beforeEach(async () => {
  const home = mkdtempSync(join(tmpdir(), "zova-worktree-"));
  onTestFinished(() => rmSync(home, { recursive: true, force: true }));
  vi.stubEnv("ZOVA_DATA_DIR", join(home, "data"));
  repository = join(home, "repository");
  mkdirSync(repository);
  await git(repository, ["init", "-q", "-b", "main"]);
});

async function commit(path: string, files: Record<string, string>) {
  for (const [name, content] of Object.entries(files)) writeFileSync(join(path, name), content);
  await git(path, ["add", "-A"]);
  await git(path, ["-c", "user.name=a", "-c", "user.email=a@b", "commit", "-qm", "x"]);
  return (await git(path, ["rev-parse", "HEAD"])).text.trim();
}

test("what changed, new files included, from the last commit or from another", async () => {
  writeFileSync(join(repository, "first"), "1\n");
  expect(await worktreeChangedFiles(repository)).toEqual(["first"]);

  const base = await commit(repository, { ".gitignore": "ignored\n", a: "1\n" });
  await commit(repository, { b: "1\n" });
  writeFileSync(join(repository, "a"), "2\n3\n");
  writeFileSync(join(repository, "ignored"), "");
  writeFileSync(join(repository, "neu ü\t.bin"), "\0\0");
  expect(await worktreeChangedFiles(repository)).toEqual(["a", "neu ü\t.bin"]);
  expect(await worktreeChangedFiles(repository, base)).toEqual(["a", "b", "neu ü\t.bin"]);
  expect(await worktreeNumstat(repository)).toEqual([
    { path: "a", additions: 2, deletions: 1, binary: false },
    { path: "neu ü\t.bin", additions: 0, deletions: 0, binary: true },
  ]);
  expect(await worktreeDiffStat(repository)).toContain("2 files changed");
  const whole = await worktreeDiff(repository, { maxBytes: 10_000 });
  expect(whole).toMatchObject({ text: expect.stringContaining("+3\n"), truncated: false });
  const cut = await worktreeDiff(repository, { maxBytes: 10 });
  expect(cut).toEqual({ text: "diff --git", truncated: true, totalBytes: whole.totalBytes });
  // The operator's own index is as it was.
  expect((await git(repository, ["status", "--porcelain"])).text).toMatch(/^\?\? /m);
  await expect(worktreeDiff(repository, { maxBytes: 1, baseRef: "--output=x" })).rejects.toThrow("no readable id");
});

test("a task gets a folder and a branch of its own, and keeps the branch", async () => {
  await commit(repository, { a: "1\n" });
  const hook = join(repository, ".git", "hooks", "post-checkout");
  writeFileSync(hook, `#!/bin/sh\ntouch "${repository}/hook-ran"\n`, { mode: 0o755 });

  const path = await addTaskWorktree(repository, "task-1");
  expect([path]).toEqual(taskWorktreeCandidates(repository, "task-1"));
  expect(await addTaskWorktree(repository, "task-1")).toBe(path);
  const work = await commit(path, { b: "1\n" });
  expect(existsSync(join(repository, "b"))).toBe(false);

  await removeTaskWorktree(repository, "task-1");
  expect(existsSync(path)).toBe(false);
  await addTaskWorktree(repository, "task-1");
  expect((await git(path, ["rev-parse", "HEAD"])).text.trim()).toBe(work);
  expect(existsSync(join(repository, "hook-ran"))).toBe(false);
  await expect(addTaskWorktree(repository, "../x")).rejects.toThrow("no readable id");
});

test("nothing runs that a repository or a submodule names", async () => {
  const submodule = join(repository, "submodule");
  mkdirSync(submodule);
  await git(submodule, ["init", "-q", "-b", "main"]);
  const head = await commit(submodule, { a: "1\n" });
  await commit(repository, { a: "1\n", b: "1\n", ".gitattributes": "* filter=own=1\n" });
  const ran = join(repository, "..", "ran");
  const program = `touch "${ran}"; cat`;
  for (const folder of [repository, submodule]) {
    writeFileSync(join(folder, ".git", "info", "attributes"), "* filter=own=1\n");
    for (const command of ["clean", "smudge"]) await git(folder, ["config", `filter.own=1.${command}`, program]);
    writeFileSync(join(folder, "a"), "2\n");
  }
  expect((await git(repository, ["ls-files", "--stage", "submodule"])).text).toContain(head);

  expect(await worktreeChangedFiles(repository)).toEqual(["a"]);
  await git(repository, ["status", "--porcelain"]);
  await addTaskWorktree(repository, "task-1");
  expect(existsSync(ran)).toBe(false);

  // A file that is missing would be fetched, by a program of the repository's choice.
  const blob = (await git(repository, ["rev-parse", "HEAD:b"])).text.trim();
  rmSync(join(repository, ".git", "objects", blob.slice(0, 2), blob.slice(2)), { force: true });
  writeFileSync(join(repository, "b"), "3\n");
  const remote = { url: repository, promisor: "true", uploadpack: program };
  for (const [name, value] of Object.entries(remote)) await git(repository, ["config", `remote.origin.${name}`, value]);
  await git(repository, ["config", "extensions.partialClone", "origin"]);
  await expect(worktreeDiff(repository, { maxBytes: 1 })).rejects.toThrow("git diff failed");
  expect(existsSync(ran)).toBe(false);

  const unnamed = Buffer.from(`[filter "\xff"]\nclean = ${program}\n`, "latin1");
  appendFileSync(join(repository, ".git", "config"), unnamed);
  await expect(git(repository, ["status"])).rejects.toThrow("can't turn off");
});

test("a pipe in the index's place holds nobody up", async () => {
  await commit(repository, { a: "1\n" });
  const index = join(repository, ".git", "index");
  rmSync(index);
  execFileSync("mkfifo", [index]);
  expect(await worktreeChangedFiles(repository)).toEqual([]);
});
