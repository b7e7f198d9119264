/*
 * Runs adoptBuildConfig on a temporary directory and checks which client id ends up in a plain env
 * object. Each test starts with a fresh home holding only "dist", which counts as a packaged build
 * because no "main" lies beside it. console.error is muted and watched, since a defect shows
 * itself only there.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { adoptBuildConfig } from "./build-config.ts";

let home: string;
let built: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "zova-build-"));
  built = join(home, "dist");
  mkdirSync(built);
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  rmSync(home, { recursive: true });
  vi.restoreAllMocks();
});

/**
 * The default " " is blank but not empty: it counts as unset, and getting it back unchanged proves
 * that nothing was written.
 */
function adopt(config: string, given = " ") {
  writeFileSync(join(built, "build-config.json"), config);
  const env: NodeJS.ProcessEnv = { ZOVA_GITHUB_CLIENT_ID: given };
  adoptBuildConfig(built, env);
  return env.ZOVA_GITHUB_CLIENT_ID;
}

test("a build that was given to people brings its client id, which the environment overrules", () => {
  const config = '{"githubClientId":" Iv1.0123456789 ","more":1}';
  expect(adopt(config)).toBe("Iv1.0123456789");
  expect(adopt(config, "Iv1.abcdefghij")).toBe("Iv1.abcdefghij");
  expect(console.error).not.toHaveBeenCalled();

  // With "main" beside "dist" the same config file is no longer read, and a missing id is no
  // defect.
  mkdirSync(join(home, "main"));
  expect(adopt(config)).toBe(" ");
  expect(console.error).not.toHaveBeenCalled();
});

test.each(['{"githubClientId":" "}', "[]", "{half"])("%s is a defect of the release, and says so", (config) => {
  expect(adopt(config)).toBe(" ");
  expect(console.error).toHaveBeenCalledExactlyOnceWith(expect.stringContaining("RELEASE DEFECT"));
});
