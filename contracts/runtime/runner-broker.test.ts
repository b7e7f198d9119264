/*
 * Tests which runtime states and leases parse, chiefly the members that each state demands or
 * forbids and the bounds of a lease.
 */
import { expect, test } from "vitest";
import { RunnerRuntimeLease, RunnerRuntimeState } from "./runner-broker.ts";

const runtime = { host: "desktop-a", pid: 41, incarnation: "6e1a32ab-5bd6-4a5f-9d0c-0b1f0f6d8b9e" };

// "absent" and "unknown" must come without a runtime, and even sandboxed: false is too much for
// them. The other states need one, and "independent" must also say whether it is sandboxed.
test.each([
  [{ state: "absent" }, true],
  [{ state: "absent", runtime }, false],
  [{ state: "unknown", sandboxed: false }, false],
  [{ state: "parent_bound" }, false],
  [{ state: "parent_bound", runtime }, true],
  [{ state: "independent", runtime }, false],
  [{ state: "independent", runtime, sandboxed: true, confinement: "per_child" }, true],
  [{ state: "drained", runtime, uptime: 4 }, false],
])("a runtime state %j is valid: %s", (state, valid) => {
  expect(RunnerRuntimeState.safeParse({ version: 1, ...state }).success).toBe(valid);
});

// The host is trimmed before it is measured, so 200 letters between spaces pass and blanks alone
// fail.
test.each([
  [{}, true],
  [{ host: ` ${"h".repeat(200)} ` }, true],
  [{ host: "h".repeat(201) }, false],
  [{ host: "  " }, false],
  [{ pid: 0 }, false],
  [{ pid: 2147483648 }, false],
  [{ leaseToken: "l".repeat(31) }, false],
])("a lease with %j is valid: %s", (change, valid) => {
  const lease = { ...runtime, leaseToken: "l".repeat(32), phase: "online", ...change };
  expect(RunnerRuntimeLease.safeParse(lease).success).toBe(valid);
});
