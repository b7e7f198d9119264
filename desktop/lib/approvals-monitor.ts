import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";

export interface ApprovalsState {
  online: boolean;
  pending: ApprovalRecord[];
  lastError: string | null;
}

export interface ApprovalsMonitor {
  /** One read at a time: a call during a read gets that read. */
  poll(): Promise<void>;
  start(intervalMs: number): void;
  stop(): void;
}

/** Reads the brain's pending approvals again and again, and tells each one filed while it runs. */
export function createApprovalsMonitor(
  client: { listPendingApprovals(): Promise<ApprovalRecord[]> },
  handlers: { onState(state: ApprovalsState): void; onNewApproval(approval: ApprovalRecord): void },
): ApprovalsMonitor {
  /** Nothing counts as new before the first read that succeeds. */
  let seen: Set<string> | undefined;
  let reading: Promise<void> | undefined;
  let timer: NodeJS.Timeout | undefined;
  let run: object | undefined;

  const read = async () => {
    try {
      const approvals = await client.listPendingApprovals();
      const pending = approvals.filter((approval) => approval.status === "pending" && !approval.cancelledAt);
      const fresh = seen ? pending.filter((approval) => !seen?.has(approval.id)) : [];
      seen = new Set([...(seen ?? []), ...pending.map((approval) => approval.id)]);
      for (const approval of fresh) handlers.onNewApproval(approval);
      handlers.onState({ online: true, pending, lastError: null });
    } catch (error) {
      const lastError = (error instanceof Error && error.message) || "poll failed";
      handlers.onState({ online: false, pending: [], lastError });
    }
  };
  const poll = () => {
    reading ??= read().finally(() => {
      reading = undefined;
    });
    return reading;
  };
  const tick = async (current: object, intervalMs: number) => {
    await poll();
    if (current === run) timer = setTimeout(tick, intervalMs, current, intervalMs).unref();
  };

  return {
    poll,
    start(intervalMs) {
      if (run) return;
      run = {};
      void tick(run, intervalMs);
    },
    stop() {
      run = undefined;
      clearTimeout(timer);
    },
  };
}

/** Shows each approval once, and again only when it had gone and came back. */
export function createApprovalNotifier(show: (approval: ApprovalRecord) => void) {
  let shown = new Set<string>();
  return {
    notify(approval: ApprovalRecord) {
      if (shown.has(approval.id)) return;
      shown.add(approval.id);
      show(approval);
    },
    reconcile(pending: readonly ApprovalRecord[]) {
      shown = new Set(pending.map((approval) => approval.id).filter((id) => shown.has(id)));
    },
  };
}
