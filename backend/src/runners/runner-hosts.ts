import { isProcessAlive } from "@zova/client/process-alive";
import type {
  RunnerRuntimeIdentity,
  RunnerRuntimeLease,
  RunnerRuntimeObservation,
  RunnerRuntimeRegistration,
  RunnerRuntimeState,
} from "@zova/contracts/runtime/runner-broker";
import type { RunnerHeartbeat } from "@zova/contracts/runtime/runner-heartbeat";
import { digestOf } from "../digest-of.ts";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import { where } from "../storage/where.ts";

/** A runner shows itself every second or two. */
const LIVE_WITHIN_MS = 6000;
const LOST_AFTER_MS = 600_000;

/** The host's runner, or the newest one of any host, as long as it is heard of. */
export function getRunner(store: Store, host?: string): RunnerHeartbeat {
  const { condition, values } = where({ host, drained: 0 });
  const runner = store.get<NonNullable<RunnerHeartbeat["runner"]>>(
    `SELECT host, pid, incarnation, last_seen_at AS lastSeenAt FROM runner_hosts
     WHERE ${condition} AND last_seen_at > @since ORDER BY last_seen_at DESC LIMIT 1`,
    { ...values, since: store.now(-LIVE_WITHIN_MS) },
  );
  return { live: runner !== undefined, runner: runner ?? null };
}

/** From now on only the holder of this lease speaks for the host. */
export function authorizeLease(store: Store, host: string, lease: string): void {
  store.run("DELETE FROM runner_hosts WHERE host = ?", [host]);
  store.insert("runner_hosts", { host, lease_hash: digestOf(lease), lease_at: store.now() });
}

export function leaseHashOf(store: Store, host: string): string {
  const row = store.get<{ lease: string }>("SELECT lease_hash AS lease FROM runner_hosts WHERE host = ?", [host]);
  return row?.lease ?? refuse(403, "runner.fenced", "Another runner works for this host now.");
}

export function observeRunner(store: Store, runner: RunnerRuntimeLease): RunnerRuntimeObservation {
  const observed = store.quietly(() =>
    store.get<{ stopRequested: number; independent: number }>(
      `UPDATE runner_hosts SET pid = @pid, incarnation = @incarnation, drained = @drained, last_seen_at = @now
       WHERE host = @host AND lease_hash = @lease RETURNING stop_requested AS stopRequested, independent`,
      {
        host: runner.host,
        pid: runner.pid,
        incarnation: runner.incarnation,
        drained: Number(runner.phase === "drained"),
        now: store.now(),
        lease: digestOf(runner.leaseToken),
      },
    ),
  );
  if (!observed) refuse(403, "runner.fenced", "Another runner works for this host now.");
  return { stopRequested: observed.stopRequested === 1, parentIndependent: observed.independent === 1 };
}

/** The runner was handed over: it outlives the desktop that started it. */
export function releaseRunner(store: Store, runner: RunnerRuntimeRegistration): void {
  const { host, pid, incarnation, sandboxed, confinement = null } = runner;
  const changed = store.run(
    `UPDATE runner_hosts SET independent = 1, sandboxed = @sandboxed, confinement = @confinement
     WHERE host = @host AND pid = @pid AND incarnation = @incarnation AND drained = 0`,
    { host, pid, incarnation, sandboxed: Number(sandboxed), confinement },
  );
  if (changed === 0) refuse(409, "runner.not_observed", "This runner doesn't work for the host.");
}

export function requestRunnerStop(store: Store, { host, pid, incarnation }: RunnerRuntimeIdentity): RunnerRuntimeState {
  store.run("UPDATE runner_hosts SET stop_requested = 1 WHERE host = ? AND pid = ? AND incarnation = ?", [
    host,
    pid,
    incarnation,
  ]);
  return describeRunner(store, host);
}

/** Whether some runner still has to end together with its desktop. */
export function isRunnerEnding(store: Store): boolean {
  const hosts = store.all<{ host: string }>("SELECT host FROM runner_hosts WHERE independent = 0");
  return hosts.some(({ host }) => ["parent_bound", "stopping"].includes(describeRunner(store, host).state));
}

/** After a start: a runner that lived on without the brain gets its time to be heard again. */
export function awaitRunners(store: Store): void {
  store.run("UPDATE runner_hosts SET lease_at = ?", [store.now()]);
}

/** Hosts that have jobs, but no runner any more that could report them. */
export function listLostHosts(store: Store): string[] {
  const hosts = store.all<{ host: string }>(
    `SELECT DISTINCT runner_host AS host FROM dispatch_jobs
     WHERE status = 'running' AND runner_host IS NOT NULL`,
  );
  return hosts.map(({ host }) => host).filter((host) => isRunnerLost(store, host));
}

/** Silence alone proves little: a machine may sleep. */
function isRunnerLost(store: Store, host: string): boolean {
  const { state } = describeRunner(store, host);
  const heard = store.get(
    "SELECT 1 FROM runner_hosts WHERE host = ? AND max(coalesce(last_seen_at, ''), lease_at) > ?",
    [host, store.now(-LOST_AFTER_MS)],
  );
  return state === "absent" || state === "drained" || !heard;
}

interface RunnerRow {
  pid: number | null;
  incarnation: string;
  drained: number;
  independent: number;
  stopRequested: number;
  sandboxed: number | null;
  confinement: RunnerRuntimeState["confinement"] | null;
  silent: number;
}

export function describeRunner(store: Store, host: string): RunnerRuntimeState {
  const row = store.get<RunnerRow>(
    `SELECT pid, incarnation, drained, independent, stop_requested AS stopRequested, sandboxed, confinement,
            last_seen_at <= @since AS silent
     FROM runner_hosts WHERE host = @host`,
    { host, since: store.now(-LIVE_WITHIN_MS) },
  );
  const state = stateOf(row);
  if (!row?.pid || state === "absent" || state === "unknown") return { version: 1, state };
  return {
    version: 1,
    state,
    runtime: { host, pid: row.pid, incarnation: row.incarnation },
    ...(row.sandboxed !== null && { sandboxed: row.sandboxed === 1 }),
    ...(row.confinement !== null && { confinement: row.confinement }),
  };
}

/** A dead runner never counts as one that still belongs to a desktop: nobody would start another. */
function stateOf(row: RunnerRow | undefined): RunnerRuntimeState["state"] {
  if (!row) return "absent";
  if (row.pid === null) return "unknown";
  if (row.drained) return "drained";
  if (!isProcessAlive(row.pid)) return "absent";
  if (row.silent) return "unknown";
  if (row.stopRequested) return "stopping";
  return row.independent ? "independent" : "parent_bound";
}
