/*
 * Checks on real files in a temporary folder that borrowed files get their content and that the
 * former state returns, with overlapping runs, after a cut-off run and where links lie.
 */
import { existsSync, mkdtempSync, readFileSync, readlinkSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { borrowFiles } from "./borrow-files.ts";

test("the operator's files come back after the last run, also after a crash", () => {
  const folder = mkdtempSync(join(tmpdir(), "zova-borrow-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [own, fresh] = [join(folder, "own.json"), join(folder, "sub", "fresh.json")];
  writeFileSync(own, "theirs");
  const files = [own, fresh].map((path) => ({ path, content: "ours" }));

  const first = borrowFiles(files);
  const second = borrowFiles(files);
  // Two runs hold the same paths, so this brings the count from 2 to 1 and the files stay. Only
  // the second call reaches 0.
  first();
  expect([own, fresh].map((path) => readFileSync(path, "utf8"))).toEqual(["ours", "ours"]);
  second();
  expect(readFileSync(own, "utf8")).toBe("theirs");
  expect(existsSync(fresh)).toBe(false);

  // As a run that was cut off left it.
  writeFileSync(`${own}.before-zova`, "theirs");
  // This differs from the content borrowed next, so a comparison can't tell whose it is. The saved
  // copy beside it does, and must not be overwritten.
  writeFileSync(own, "ours, of an older version");
  borrowFiles(files)();
  expect(readFileSync(own, "utf8")).toBe("theirs");
});

test("a link in their place is neither read nor followed", () => {
  const folder = mkdtempSync(join(tmpdir(), "zova-borrow-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [endless, leading, outside] = ["endless", "leading", "outside"].map((name) => join(folder, name)) as [
    string,
    string,
    string,
  ];
  symlinkSync("/dev/zero", endless);
  symlinkSync(outside, leading);
  writeFileSync(`${leading}.before-zova`, "theirs");

  const putBack = borrowFiles([endless, leading].map((path) => ({ path, content: "ours" })));
  expect([endless, leading].map((path) => readFileSync(path, "utf8"))).toEqual(["ours", "ours"]);
  expect(existsSync(outside)).toBe(false);
  putBack();
  // Renaming moves the link itself, not what it leads to.
  expect(readlinkSync(endless)).toBe("/dev/zero");
});
