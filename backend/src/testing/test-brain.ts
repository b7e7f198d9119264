import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { type AddressInfo, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ZovaApiClient } from "@zova/client/api-client";
import { fetchWithLease } from "@zova/client/lease";
import { printLogTo } from "../log.ts";
import { type Brain, startBrain } from "../start/start-brain.ts";
import type { TimeSource } from "../storage/clock.ts";

export interface TestBrain extends Brain {
  dataDir: string;
  /** An existing folder for chats. */
  workspace: string;
  baseUrl: string;
  /** What the brain logged. */
  log: string[];
  operator: ZovaApiClient;
  /** The installation's agent token, without a runner's lease. */
  agent: ZovaApiClient;
  clientOf(token: string): ZovaApiClient;
  /** A runner with the live lease of a host. */
  runnerOf(host: string): Promise<ZovaApiClient>;
  /** Stops the brain and starts it anew on the same data. */
  restart(): Promise<TestBrain>;
}

/** A whole brain over real HTTP, on a directory that goes with it. */
export async function startTestBrain(time?: TimeSource): Promise<TestBrain> {
  return startOn(await makeDataDir(), time);
}

/** A new data directory with a port of its own, so that brains of other tests don't take it during a restart. */
export async function makeDataDir(): Promise<string> {
  const dataDir = mkdtempSync(join(tmpdir(), "zova-brain-"));
  mkdirSync(join(dataDir, "workspace"));
  const probe = createServer().listen(0, "127.0.0.1");
  await once(probe, "listening");
  writeFileSync(join(dataDir, "brain.port"), String((probe.address() as AddressInfo).port));
  probe.close();
  await once(probe, "close");
  return dataDir;
}

async function startOn(dataDir: string, time: TimeSource | undefined): Promise<TestBrain> {
  const log: string[] = [];
  printLogTo((line) => log.push(line));
  const brain = await startBrain(dataDir, time);
  const baseUrl = `http://127.0.0.1:${brain.port}`;
  const clientOf = (token: string) => new ZovaApiClient(baseUrl, fetch, token);
  const operator = clientOf(brain.token);
  return {
    ...brain,
    dataDir,
    workspace: join(dataDir, "workspace"),
    baseUrl,
    log,
    operator,
    agent: clientOf(brain.agentToken),
    clientOf,
    runnerOf: async (host) => {
      const lease = randomBytes(32).toString("hex");
      await operator.authorizeRunnerLease({ host, lease });
      return new ZovaApiClient(baseUrl, fetchWithLease(fetch, lease), brain.agentToken);
    },
    stop: async () => {
      await brain.stop();
      rmSync(dataDir, { recursive: true, force: true });
    },
    restart: async () => {
      await brain.stop();
      return startOn(dataDir, time);
    },
  };
}
