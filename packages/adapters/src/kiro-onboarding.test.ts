/*
 * Walks one temporary folder through three states and checks the steps and the verdict after each.
 * The folder serves as both the workspace and the first place on the PATH, so files written into
 * it change the outcome.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { kiroSeatReaderFrom, runKiroOnboardingCheck } from "./kiro-onboarding.ts";

test("each step says what to do", async () => {
  const folder = mkdtempSync(join(tmpdir(), "zova-kiro-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const seats = kiroSeatReaderFrom(async () => ({ counts: { kiro: 1 }, agents: [] }));
  const check = async (readSeats = seats) => {
    const { steps, ready } = await runKiroOnboardingCheck(folder, readSeats, { PATH: `${folder}:/usr/bin:/bin` });
    return [...steps.map(({ id, status }) => `${id} ${status}`), ready];
  };
  expect(await check()).toEqual(["tool fail", "sign-in skipped", "workspace ok", "seats ok", false]);

  // Prints the same line and exits with 0 whatever it is asked, which answers both the version and
  // the sign-in check.
  writeFileSync(join(folder, "kiro-cli"), "#!/bin/sh\necho kiro 1.2.3\n", { mode: 0o755 });
  mkdirSync(join(folder, ".kiro", "hooks"), { recursive: true });
  const noBrain = () => Promise.reject(new Error());
  // Seats that can't be read are skipped and don't spoil the verdict.
  expect(await check(noBrain)).toEqual(["tool ok", "sign-in ok", "workspace ok", "seats skipped", true]);

  writeFileSync(join(folder, ".kiro", "hooks", "a.json"), "{}");
  expect(await check()).toEqual(["tool ok", "sign-in ok", "workspace fail", "seats ok", false]);
});
