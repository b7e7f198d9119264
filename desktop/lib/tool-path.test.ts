/*
 * Checks the order of the search path and how npm's global root is found, with a temporary home
 * for each test.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { npmGlobalRoot } from "@zova/client/npm-global-root";
import { afterEach, beforeEach, expect, test } from "vitest";
import { fixSpawnPath, withDefaultPaths } from "./tool-path.ts";

let home: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "zova-home-"));
});
afterEach(() => rmSync(home, { recursive: true, force: true }));

/**
 * The first seven entries are the usual places; extra is what a test expects right behind them.
 */
const front = (extra: string[] = []) => [...withDefaultPaths("", home).split(":").slice(0, 7), ...extra];

test("the usual places come first, and a given directory keeps its place", () => {
  // The empty entry between the colons is dropped. /usr/bin was given, so it stays ahead of /own
  // and isn't repeated at the end.
  expect(withDefaultPaths("/usr/bin::/own", home).split(":")).toEqual([
    ...front(),
    "/usr/bin",
    "/own",
    "/bin",
    "/usr/sbin",
    "/sbin",
  ]);
});

test("npm's tools are found by its settings, else by where npm lies", () => {
  const env: NodeJS.ProcessEnv = { PATH: "/own" };
  writeFileSync(join(home, ".npmrc"), "audit=false\nprefix = ~/tools\n");
  fixSpawnPath(env, home);
  // The tilde in the prefix stands for the home, and its bin directory comes eighth, before /own.
  expect(env.PATH?.split(":").slice(0, 9)).toEqual(front([`${home}/tools/bin`, "/own"]));

  rmSync(join(home, ".npmrc"));
  const npm = join(home, "node/lib/node_modules/npm/bin");
  mkdirSync(npm, { recursive: true });
  // The link on the path leads into lib/node_modules, and that real place is the expected root.
  symlinkSync(npm, join(home, "npm"));
  expect(npmGlobalRoot({ PATH: `/nowhere:${home}` }, home)).toBe(join(home, "node/lib/node_modules"));
  expect(npmGlobalRoot({ PATH: "" }, home)).toBeUndefined();
});
