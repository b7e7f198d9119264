/*
 * Checks how the place of the data is resolved, against real files in a temporary directory that
 * is made before each test and removed after it.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { resolveLedgerProfile } from "./ledger-profile.ts";

let usual: string;
beforeEach(() => {
  usual = mkdtempSync(join(tmpdir(), "zova-profile-"));
});
afterEach(() => rmSync(usual, { recursive: true }));

const write = (text: string) => writeFileSync(join(usual, "ledger-profile.json"), text);

test("data lies in the usual directory unless a profile names another one, which it makes", () => {
  expect(resolveLedgerProfile(usual)).toEqual({ dataDir: usual });
  // Neither `disk` nor `zova` exists yet, so this also needs the parent to be made.
  const other = join(usual, "disk", "zova");
  write(JSON.stringify({ dataDir: other }));
  expect(resolveLedgerProfile(usual)).toEqual({ dataDir: other, note: expect.stringContaining(other) });
  expect(existsSync(other)).toBe(true);
});

// In order: broken JSON, a value without members, no `dataDir`, and a relative path.
test.each(["{", "null", "{}", '{"dataDir":"data"}'])("a profile that says %s is never passed over", (text) => {
  write(text);
  expect(() => resolveLedgerProfile(usual)).toThrow("Correct it or remove it.");
});
