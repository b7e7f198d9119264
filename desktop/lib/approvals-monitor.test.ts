/*
 * Drives the monitor with fake timers and a queue of scripted reads, then checks the states it
 * reported and the ids it called new. An Error in the queue becomes a failed read, and an empty
 * queue answers with no approvals. The notifier is tested apart, with a spy in place of the real
 * display.
 */
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createApprovalNotifier, createApprovalsMonitor } from "./approvals-monitor.ts";

const approval = (id: string, more: Partial<ApprovalRecord> = {}) =>
  ({ id, status: "pending", cancelledAt: null, ...more }) as ApprovalRecord;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("tells only what is filed while it runs, once", async () => {
  const reads: (ApprovalRecord[] | Error)[] = [
    new Error(""),
    [approval("a"), approval("old", { status: "approved" })],
    [approval("a"), approval("b"), approval("c", { cancelledAt: "2027-01-01T00:00:00.000Z" })],
    [approval("a")],
    [approval("a"), approval("b")],
  ];
  const listPendingApprovals = vi.fn(async () => {
    const next = reads.shift() ?? [];
    if (next instanceof Error) throw next;
    return next;
  });
  const states: unknown[] = [];
  const fresh: string[] = [];
  const monitor = createApprovalsMonitor(
    { listPendingApprovals },
    {
      onState: (state) => states.push([state.online, state.pending.map(({ id }) => id).join(), state.lastError]),
      onNewApproval: ({ id }) => fresh.push(id),
    },
  );
  monitor.start(1000);
  // The second start finds a run under way and does nothing; otherwise two chains of reads would
  // empty the queue twice as fast.
  monitor.start(1000);
  // Reads fall at 0, 1000, 2000, 3000 and 4000 ms, so 4500 takes in exactly the five scripted
  // ones.
  await vi.advanceTimersByTimeAsync(4500);
  expect(states).toEqual([
    [false, "", "poll failed"],
    [true, "a", null],
    [true, "a,b", null],
    [true, "a", null],
    [true, "a,b", null],
  ]);
  // "a" was there at the first read that succeeded, "c" is cancelled, and "b" stays known after it
  // leaves, so its return isn't new.
  expect(fresh).toEqual(["b"]);

  monitor.stop();
  await vi.advanceTimersByTimeAsync(5000);
  expect(listPendingApprovals).toHaveBeenCalledTimes(5);
  // Both calls share one read, so the count goes from 5 to 6.
  await Promise.all([monitor.poll(), monitor.poll()]);
  expect(listPendingApprovals).toHaveBeenCalledTimes(6);
});

test("an approval is shown again only after it had gone", () => {
  const show = vi.fn();
  const notifier = createApprovalNotifier(show);
  notifier.notify(approval("a"));
  notifier.reconcile([approval("a")]);
  notifier.notify(approval("a"));
  expect(show).toHaveBeenCalledTimes(1);
  notifier.reconcile([]);
  notifier.notify(approval("a"));
  expect(show).toHaveBeenCalledTimes(2);
});
