import { homedir, hostname } from "node:os";
import { readOperatorToken } from "@zova/client/operator-token";
import { defaultRunnerLogRoot } from "@zova/client/runner-log-path";
import { formatDebugLine, safeLine, safeReason } from "../lib/debug-mode.ts";
import { type RunnerCoords, RunnerSupervisor } from "../lib/runner-supervisor.ts";
import { createRunnerRuntimeSpawn } from "../lib/runtime-process-spawn.ts";
import { setAutoContinueEnvironment } from "../lib/settings-ipc.ts";
import type { RunnerStatus } from "../shared/desktop-state.ts";
import type { Desktop } from "./context.ts";
import type { BrainAnswers } from "./read-brain.ts";

/** A running runner stays as it is. */
export async function startRunner(desktop: Desktop): Promise<void> {
  await command(desktop, "start");
}

/** Replaces the runner by one on the settings of now. */
export async function restartRunner(desktop: Desktop): Promise<void> {
  desktop.runnerRestartPending = false;
  await command(desktop, "restart");
}

/** A restart would end running jobs, so a mere preference waits for them. */
export function restartRunnerForEnvPreference(desktop: Desktop, why: string): void {
  if (desktop.quitting) return;
  if (desktop.jobsInFlight === 0) return void restartRunner(desktop);
  desktop.runnerRestartPending = true;
  console.log(
    `[runner] ${why} takes effect for new work; not restarting while ${desktop.jobsInFlight} job(s) are in flight (a restart would stop them). It will apply once they finish.`,
  );
}

/**
 * Each look at the brain counts the jobs in flight, also workers whose orchestrator's turn is over; the last one to end
 * lets a waiting restart through.
 */
export function noteJobsInFlight(
  desktop: Desktop,
  { activeJobs, incompleteSources }: Pick<BrainAnswers, "activeJobs" | "incompleteSources">,
): void {
  if (incompleteSources.includes("jobs")) return;
  desktop.jobsInFlight = activeJobs.length;
  if (activeJobs.length > 0 || !desktop.runnerRestartPending) return;
  console.log("[runner] applying the deferred preference change now that no jobs are in flight.");
  void restartRunner(desktop);
}

async function command(desktop: Desktop, word: "start" | "restart"): Promise<void> {
  if (desktop.quitting) return;
  desktop.runnerCommands += 1;
  const number = desktop.runnerCommands;
  try {
    const coords = await runnerCoords(desktop);
    // Meanwhile a later command may have taken over, with newer coordinates.
    if (desktop.quitting || number !== desktop.runnerCommands) return;
    desktop.runner ??= createRunnerSupervisor(desktop);
    // Behind a locked sign-in the runner begins no turn by itself either.
    setAutoContinueEnvironment(desktop.settings.profile.autoContinue && !desktop.gate.locked());
    const { started, live, sandboxed, note } = await desktop.runner[word](coords);
    desktop.debug.debugLine(`${formatDebugLine("runner", statusLine(desktop.runner.getStatus()))}\n`);
    if (started && !sandboxed) {
      console.warn(
        "[runner] UNCONFINED: no per-child Seatbelt profile is available (sandbox-exec unavailable or ZOVA_SANDBOX=0), so a dispatched agent could read the operator token",
      );
    }
    if (!live && note) console.warn(`[runner] ${safeLine(note)}`);
  } catch (error) {
    console.error(`[runner] failed to ${word}: ${safeReason(error)}`);
  }
}

function statusLine({ phase, host, sandboxed, note }: RunnerStatus): string {
  return `status=${phase} host=${host} sandbox=${sandboxed ? "per-child" : "off"}${note ? ` note=${note}` : ""}`;
}

async function runnerCoords({ client, settings }: Desktop): Promise<RunnerCoords> {
  const { apiBase, agentToken, apiToken, fullAuto } = settings.profile;
  return {
    apiBase,
    agentToken: agentToken ?? process.env.ZOVA_AGENT_TOKEN,
    operatorToken: apiToken ?? readOperatorToken(),
    fullAuto,
    warmSessionPool: await client.getWarmSessionPoolOptIn().catch(() => false),
  };
}

function createRunnerSupervisor({ dataDir, debug }: Desktop): RunnerSupervisor {
  return new RunnerSupervisor({
    host: `desktop-${hostname()}`,
    dataDir,
    spawn: createRunnerRuntimeSpawn(defaultRunnerLogRoot(homedir()), dataDir),
    onLog: (line) => console.log(`[runner] ${line}`),
    teeToTerminal: debug.childTee(safeLine),
  });
}
