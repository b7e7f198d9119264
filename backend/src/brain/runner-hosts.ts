import type { RunnerHeartbeat } from "@zova/contracts/runtime/runner-heartbeat";
import type { Store } from "../storage/store.ts";
import { where } from "../storage/where.ts";

/** A runner shows itself every second or two. */
const LIVE_WITHIN_MS = 6000;

type Runner = NonNullable<RunnerHeartbeat["runner"]>;

/** The host's runner, or the newest one of any host, as long as it is heard of. */
export function getRunner(store: Store, host?: string): RunnerHeartbeat {
  const { condition, values } = where({ host });
  const runner = store.get<Runner>(
    `SELECT host, pid, incarnation, last_seen_at AS lastSeenAt FROM runner_hosts
     WHERE ${condition} AND last_seen_at > @since ORDER BY last_seen_at DESC LIMIT 1`,
    { ...values, since: store.later(-LIVE_WITHIN_MS) },
  );
  return { live: runner !== undefined, runner: runner ?? null };
}
