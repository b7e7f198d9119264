/*
 * Runs the readiness check against scripted reports and records whether each read was forced. The
 * table shows that a second, forced read happens only after a blocking issue, and that its failure
 * leaves the first finding in place. The last test covers the choice of another vendor.
 */
import { expect, test } from "vitest";
import {
  orchestratorReadinessError,
  readyOrchestratorFallback,
  verifyOrchestratorReadiness,
} from "./orchestrator-readiness.ts";

/**
 * Leaves out fixHint, so the hint in the expected message is the one built from the sign-in state.
 */
const row = (vendor: string, authState: string) => ({
  vendor,
  installed: true,
  authenticated: authState === "authenticated",
  authState,
  detail: "Signed out.",
  cliVersion: null,
});
const ready = row("codex", "authenticated");
const signedOut = row("codex", "signed-out");

// The columns are the reports in the order they are read, the expected blocking flag and the
// number of reads. A null report stands for one that couldn't be had, and a null flag means that
// no issue came back.
test.each([
  ["ready at once", [[ready]], null, 1],
  ["ready at a second look", [[signedOut], [ready]], null, 2],
  ["signed out, also when the second look fails", [[signedOut], null], true, 2],
  ["not to be read, which stops nothing", [[row("codex", "unknown")]], false, 1],
  ["never checked", [null], null, 1],
])("%s", async (_, reports, blocking, looks) => {
  const forced: boolean[] = [];
  // The push returns the new length, so the first read takes report 0 and the second takes report
  // 1, while the force flag is recorded on the way. A read past the end of the list gives null.
  const issue = await verifyOrchestratorReadiness("codex", async (force) => reports[forced.push(force) - 1] ?? null);
  expect(issue?.blocking ?? null).toBe(blocking);
  // The first read must not be forced and the second must be. One look leaves [false], two looks
  // leave [false, true].
  expect(forced).toEqual([false, true].slice(0, looks));
  // The message is checked for the blocking case alone; the other rows have no issue or one that
  // stops nothing.
  if (!issue?.blocking) return;
  expect(orchestratorReadinessError(issue)).toBe(
    "Codex is not ready for Mission chat. Signed out. Finish Codex setup in the vendor CLI, then re-check readiness.",
  );
});

test("another vendor that is ready can take over", () => {
  // Both vendors are ready, so the result rests on the coordinator preference, which puts Codex
  // before Cursor, and not on the order of the rows alone.
  expect(readyOrchestratorFallback([ready, row("cursor", "authenticated")], "claude-code")).toBe("codex");
  // A vendor can't stand in for itself, even when it is the one that is ready.
  expect(readyOrchestratorFallback([ready], "codex")).toBeNull();
});
