import { STATUS_CODES } from "node:http";
import { fetchLocal } from "@zova/client/fetch-local";
import { isLoopbackApiBase } from "@zova/client/loopback";
import { parseJson } from "@zova/client/parse-json";
import { z } from "zod";

const PROBE_TIMEOUT_MS = 1500;

const Heartbeat = z.object({
  live: z.boolean(),
  runner: z.object({ host: z.string(), pid: z.number().optional() }).nullable(),
});
type Heartbeat = z.infer<typeof Heartbeat>;

export interface ProbeCoords {
  apiBase: string;
  agentToken?: string;
}

/** Whether the brain hears the runner of this host with exactly this pid. Throws when the brain gives no usable answer. */
export async function probeRunnerHost(coords: ProbeCoords, host: string, pid: number): Promise<boolean> {
  const { live, runner } = await readHeartbeat(coords, `?${new URLSearchParams({ host })}`);
  return live && runner?.host === host && runner.pid === pid;
}

/** The runner that works on this machine, whatever its host name. */
export function probeMachineRunner(coords: ProbeCoords): Promise<Heartbeat> {
  return readHeartbeat(coords, "");
}

async function readHeartbeat({ apiBase, agentToken }: ProbeCoords, query: string): Promise<Heartbeat> {
  if (!isLoopbackApiBase(apiBase)) throw new Error(`The brain of a runner is on this machine, not at ${apiBase}.`);
  const reply = await fetchLocal(`${new URL(apiBase).origin}/api/runner${query}`, {
    method: "GET",
    headers: agentToken ? { authorization: `Bearer ${agentToken}` } : {},
    redirect: "error",
    signal: AbortSignal.timeout(PROBE_TIMEOUT_MS),
  });
  if (!reply.ok) throw new Error(`Runner heartbeat probe unavailable (${reply.status} ${STATUS_CODES[reply.status]})`);
  const heartbeat = Heartbeat.safeParse(parseJson(await reply.text()));
  if (!heartbeat.success) throw new Error("Runner heartbeat probe returned an invalid payload.");
  return heartbeat.data;
}
