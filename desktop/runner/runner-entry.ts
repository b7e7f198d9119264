/*
 * Starts the desktop runner process, keeps it up while the job host runs, and exits with the
 * outcome. One coordinates object serves the API client, the token getter and the lifecycle's
 * reports, so a move of the brain noticed through one is seen by the others. The parent watch is
 * set up before the jobs start, and its reaction passes to the lifecycle once that exists.
 */
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { endLeftoverPtyChildren } from "@zova/adapters/pty-children";
import { managedChildWillBeConfined } from "@zova/adapters/sandbox";
import {
  fetchWithLease,
  installDescriptorLog,
  installRuntimeDetach,
  lockfileTokenRebase,
  ZovaApiClient,
} from "@zova/client";
import { fetchLocal } from "@zova/client/fetch-local";
import { loadRunnerPtySpawn, type RunningJob, runRunnerHost } from "@zova/runner";
import { createLiveRunnerRuntimeClient, createRunnerCoords } from "./runner-coords.ts";
import { readDesktopRunnerConfig } from "./runner-entry-config.ts";
import { createRunnerLineFormatter } from "./runner-log-line.ts";
import { guardRunnerOutput } from "./runner-output-guard.ts";
import { createParentLossHandler, watchRunnerParent } from "./runner-parent-guard.ts";
import { createRunnerRuntimeLifecycle } from "./runner-runtime-lifecycle.ts";

const LOG_DESCRIPTOR = 5;

/**
 * Shared by normal output and the fatal line, because a formatter remembers which vendor runs
 * which job.
 */
const format = createRunnerLineFormatter();
const output = (line: string) => void process.stdout.write(`${format(line)}\n`);

// Must precede run(): a stream error without a listener would end the process.
guardRunnerOutput(process.stdout, process.stderr);
run()
  .catch((error) => {
    process.stderr.write(`${format(`[runner] fatal: ${error instanceof Error ? error.message : error}`)}\n`);
    // The exit() below takes no argument, so the process ends with this code.
    process.exitCode = 1;
  })
  // Requests that wait for news of the brain would keep the process for half a minute.
  .finally(() => process.exit());

async function run(): Promise<void> {
  // First of all, so that the reason of a failed start can be read.
  const log = process.send && installDescriptorLog(LOG_DESCRIPTOR);
  const { apiBase, agentToken, host, leaseToken } = readDesktopRunnerConfig(process.env);
  const dataDir = process.env.ZOVA_DATA_DIR;
  const rebase = dataDir ? lockfileTokenRebase({ dataDir, baseUrl: apiBase, tokenField: "agentToken" }) : undefined;
  const coords = createRunnerCoords({ apiBase, agentToken }, rebase);
  const incarnation = randomUUID();

  const endWithParent = createParentLossHandler();
  // The lifecycle doesn't exist yet, so losing the parent during the start ends the runner
  // directly. The callbacks read this variable when they are called, so the later assignment
  // reaches them.
  let onParentGone = endWithParent;
  const stopWatchingParent = watchRunnerParent(() => onParentGone());
  const removeDetach =
    log &&
    installRuntimeDetach(process, {
      incarnation,
      ready: log.healthy,
      release: stopWatchingParent,
      failed: () => onParentGone(),
    });

  endLeftoverPtyChildren();
  const running = new Map<string, RunningJob>();
  // Not awaited here, because the lifecycle has to be built while the host runs. No await stands
  // between this call and the try block, so a rejection is still caught there.
  const jobs = runRunnerHost({
    running,
    client: new ZovaApiClient(apiBase, fetchWithLease(fetchLocal, leaseToken), agentToken, undefined, coords.rebase),
    host,
    apiBase,
    apiToken: agentToken,
    // apiToken above is fixed at the start; this one follows a rebase to a new token.
    currentApiToken: () => coords.current().agentToken,
    leaseToken,
    confined: managedChildWillBeConfined(),
    // Built beside this program.
    agentTools: join(import.meta.dirname, "agent-tools.js"),
    output,
    ptySpawn: await loadRunnerPtySpawn((note) => output(`[runner] ${note}`)),
  });
  const lifecycle = createRunnerRuntimeLifecycle({
    client: createLiveRunnerRuntimeClient(coords),
    identity: { host, pid: process.pid, incarnation },
    leaseToken,
    onStop: () => process.kill(process.pid, "SIGTERM"),
    onParentGone: endWithParent,
    releaseParentGuard: stopWatchingParent,
    hasJobs: () => running.size > 0,
  });
  onParentGone = lifecycle.onParentGone;
  try {
    await jobs;
  } finally {
    // Runs even when the host failed; the detach hook is removed after it.
    await lifecycle.finish();
    removeDetach?.();
    stopWatchingParent();
  }
}
