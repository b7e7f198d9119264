import { type ChildProcess, spawn } from "node:child_process";
import { randomBytes } from "node:crypto";
import { rmSync } from "node:fs";
import type { Socket } from "node:net";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { runnerEnvironment, writeRunnerSecretsFile } from "@zova/adapters/runner-env";
import { managedChildWillBeConfined, sandboxRequiredByEnv } from "@zova/adapters/sandbox";
import { messageOf } from "@zova/client/message-of";
import { authorizeRunnerLease, createRunnerRuntimeClient, type RunnerRuntimeClient } from "@zova/client/runner-runtime";
import { runtimeDetachUnavailable } from "@zova/client/runtime-detach";
import type { RunnerRuntimeIdentity, RunnerRuntimeState } from "@zova/contracts/runtime/runner-broker";
import type { RunnerStatus } from "../shared/desktop-state.ts";
import { signalChildTree, terminateChild } from "./child-exit.ts";
import { logChildOutput } from "./log-sink.ts";
import {
  admissibleIndependent,
  admissiblePosture,
  OLD_CONFINEMENT,
  RUNNER_ADOPTION_REPROBE,
  sameRuntime,
  UNPROVEN_DRAIN,
  UNPROVEN_LIFECYCLE,
} from "./runner-adoption.ts";
import { type RunnerEntry, resolveRunnerEntry } from "./runner-entry-path.ts";
import { probeMachineRunner, probeRunnerHost } from "./runner-probe.ts";
import { prepareChildDetach, type RunnerDetachHandle } from "./runtime-handoff.ts";
import type { Spawn } from "./runtime-process-spawn.ts";

const STOP_GRACE_MS = 6000;
const STOP_POLL_MS = 250;
const STALE_CHILD_GRACE_MS = 750;

/** "parent_bound" too: a runner outlives a desktop that crashed by some seconds. */
const IN_FLUX = ["unknown", "stopping", "parent_bound"];

export const RUNNER_TIMING = {
  startupTimeoutMs: 10_000,
  startupPollMs: 250,
  maxRestartAttempts: 6,
  restartBaseMs: 1000,
  restartCapMs: 30_000,
  watchdogIntervalMs: 5000,
  watchdogMissLimit: 2,
  /** A runner that lived this long starts again with short pauses. */
  restartStableMs: 60_000,
  outsideCheckMs: 30_000,
  adoptionReprobeMs: RUNNER_ADOPTION_REPROBE.intervalMs,
  maxAdoptionProbes: RUNNER_ADOPTION_REPROBE.attempts,
};

export interface RunnerCoords {
  apiBase: string;
  agentToken?: string;
  operatorToken?: string;
  fullAuto: boolean;
  warmSessionPool: boolean;
}

export interface RunnerStartResult {
  started: boolean;
  /** A runner of this host works, be it ours or an adopted one. */
  live: boolean;
  sandboxed: boolean;
  note?: string;
}

export interface RunnerSupervisorOptions {
  host: string;
  dataDir: string;
  onLog?: (line: string) => void;
  teeToTerminal?: (text: string) => void;
  spawn?: Spawn;
  timing?: Partial<typeof RUNNER_TIMING>;
}

interface AdoptedRunner {
  identity: RunnerRuntimeIdentity;
  broker: RunnerRuntimeClient;
}

/**
 * Keeps one runner for this host: adopts the one that lives on its own, or starts one and restarts it.
 * Operations run one after the other; a later one makes everything that an earlier one still waits for void.
 */
export class RunnerSupervisor {
  private readonly options: RunnerSupervisorOptions;
  private readonly timing: typeof RUNNER_TIMING;
  private operations: Promise<unknown> = Promise.resolve();
  private stopped = true;
  private generation = 0;
  private child: ChildProcess | undefined;
  private liveSince: number | undefined;
  private adopted: AdoptedRunner | undefined;
  /** The brain names a runtime of this host whose life can't be proven: nothing is started beside it. */
  private unresolvedHost = false;
  private sandboxed = false;
  private consecutiveFailures = 0;
  private adoptionProbes = 0;
  /** The generation for which a restart or another look is due. */
  private scheduledGeneration: number | undefined;
  private status: RunnerStatus;

  constructor(options: RunnerSupervisorOptions) {
    this.options = options;
    this.timing = { ...RUNNER_TIMING, ...options.timing };
    this.status = { phase: "stopped", host: options.host, sandboxed: false, restartAttempt: 0 };
  }

  isRunning(): boolean {
    return this.child !== undefined || this.adopted !== undefined;
  }

  getStatus(): RunnerStatus {
    return { ...this.status, ...(this.unresolvedHost && { lifecycleUnknown: true }) };
  }

  async start(coords: RunnerCoords): Promise<RunnerStartResult> {
    if (this.isRunning()) return this.runningResult();
    const generation = this.begin();
    return this.enqueue(async () => {
      if (!this.isCurrent(generation)) return this.superseded();
      if (this.isRunning()) return this.runningResult();
      return (await this.discoverIndependent(coords, generation)) ?? this.launch(coords, generation);
    });
  }

  /** Replaces the runner by one on these coordinates. */
  async restart(coords: RunnerCoords): Promise<RunnerStartResult> {
    const generation = this.begin();
    return this.enqueue(async () => {
      if (!this.isCurrent(generation)) return this.superseded();
      const found = this.isRunning() ? undefined : await this.discoverIndependent(coords, generation);
      if (found && !found.live) return found;
      this.followBrain(coords);
      if (!(await this.stopCurrent(STOP_GRACE_MS, false))) return this.notStarted(this.status.note);
      return this.launch(coords, generation);
    });
  }

  async stop(graceMs = STOP_GRACE_MS): Promise<void> {
    this.end();
    await this.enqueue(() => this.stopCurrent(graceMs, true));
  }

  /** A stop that fails unless it is proven that no runner of this host is left. */
  async stopKnown(coords: { apiBase: string; operatorToken: string }, graceMs = STOP_GRACE_MS): Promise<void> {
    const generation = this.end();
    await this.enqueue(async () => {
      this.followBrain(coords);
      const found = this.isRunning() ? undefined : await this.discoverForStop(coords, generation);
      const stopped = (!found || found.live) && (await this.stopCurrent(graceMs, true));
      if (!stopped) throw new Error("runtime_stop_unproven");
    });
  }

  /**
   * Hands the own runner over, so that it works on without the desktop. With `force` it is drained instead.
   * Answers nothing without an own runner: an adopted one lives on its own anyway.
   */
  async prepareDetach(force = false): Promise<RunnerDetachHandle | undefined> {
    return this.enqueue(async () => {
      const { child, generation } = this;
      if (!child) {
        this.letGo();
        this.log("quit: no owned runner; external runtime left running");
        return undefined;
      }
      if (force) {
        this.end();
        this.log("quit: draining owned runner after unacknowledged handoff");
        await this.stopCurrent(STOP_GRACE_MS, true);
        return undefined;
      }
      if (this.stopped || this.status.phase !== "live" || !child.pid) throw runtimeDetachUnavailable();
      const { incarnation, handle } = await prepareChildDetach(child, {
        current: () => this.owns(child, generation),
        letGo: () => {
          this.letGo();
          // The runner sees the pipe close, asks the brain and finds that it lives on its own now.
          parentPipe(child)?.destroy();
        },
      });
      const { host } = this.options;
      const { sandboxed } = this;
      return { ...handle, registration: { host, pid: child.pid, incarnation, sandboxed, confinement: "per_child" } };
    });
  }

  private begin(): number {
    this.stopped = false;
    return this.supersede();
  }

  private end(): number {
    this.stopped = true;
    return this.supersede();
  }

  private letGo(): void {
    this.end();
    this.child = undefined;
    this.adopted = undefined;
  }

  private supersede(): number {
    this.scheduledGeneration = undefined;
    this.consecutiveFailures = 0;
    this.adoptionProbes = 0;
    this.generation += 1;
    return this.generation;
  }

  private isCurrent(generation: number): boolean {
    return !this.stopped && generation === this.generation;
  }

  private owns(child: ChildProcess, generation: number): boolean {
    return this.isCurrent(generation) && this.child === child;
  }

  private enqueue<Result>(operation: () => Promise<Result>): Promise<Result> {
    const result = this.operations.then(operation);
    this.operations = result.catch(() => {});
    return result;
  }

  /** The brain may have moved since a runner was adopted; only where it is now can it be asked about it. */
  private followBrain(coords: { apiBase: string; operatorToken?: string }): void {
    if (this.adopted) this.adopted.broker = createRunnerRuntimeClient(coords);
  }

  /** False when the runner may still run. */
  private async stopCurrent(graceMs: number, markStopped: boolean): Promise<boolean> {
    if (this.adopted) return this.stopAdopted(this.adopted, graceMs, markStopped);
    const { child } = this;
    if (!child && this.unresolvedHost) {
      this.adoptionUnavailable();
      return false;
    }
    if (markStopped) this.setStatus("stopped");
    if (!child) return true;
    if (await terminateChild(child, graceMs)) {
      this.child = undefined;
      return true;
    }
    this.degrade("runner did not confirm exit after SIGTERM/SIGKILL; refusing to replace it");
    return false;
  }

  private async launch(coords: RunnerCoords, generation: number): Promise<RunnerStartResult> {
    try {
      return await this.launchAttempt(coords, generation);
    } catch (error) {
      return this.failLaunch(`runner launch failed: ${messageOf(error)}`, coords, generation);
    }
  }

  private async launchAttempt(coords: RunnerCoords, generation: number): Promise<RunnerStartResult> {
    const { host, dataDir } = this.options;
    if (!this.isCurrent(generation)) return this.superseded();
    const machine = await probeMachineRunner(coords).catch(() => undefined);
    if (!this.isCurrent(generation)) return this.superseded();
    if (machine?.live && machine.runner && machine.runner.host !== host) return this.yieldToOutside(coords, generation);

    const entry = resolveRunnerEntry(process.env, import.meta.dirname);
    if (!entry) {
      return this.refuse(
        "desktop runner entry not found (set ZOVA_RUNNER_ENTRY; ZOVA_CLI_ENTRY remains a legacy fallback)",
      );
    }
    const confined = managedChildWillBeConfined();
    if (!confined && sandboxRequiredByEnv()) {
      this.log(
        "ZOVA_REQUIRE_SANDBOX=1 but Seatbelt is unavailable on this host, refusing to start a runner whose managed children could not be confined",
      );
      return this.refuse("sandbox required but unavailable (ZOVA_REQUIRE_SANDBOX=1)");
    }

    const leaseToken = randomBytes(32).toString("hex");
    await authorizeRunnerLease({ ...coords, host, lease: leaseToken });
    if (!this.isCurrent(generation)) return this.superseded();
    const secretsFile = writeRunnerSecretsFile(dataDir, { agentToken: coords.agentToken, leaseToken });
    let child: ChildProcess;
    try {
      child = this.spawnRunner(entry, coords, secretsFile);
    } catch (error) {
      rmSync(secretsFile, { force: true });
      return this.failLaunch(`runner spawn failed: ${messageOf(error)}`, coords, generation);
    }
    this.child = child;
    this.liveSince = undefined;
    this.sandboxed = confined;
    this.setStatus("starting", { restartAttempt: this.consecutiveFailures });
    child.on("error", (error) => {
      rmSync(secretsFile, { force: true });
      this.log(`runner process error (awaiting exit confirmation): ${error.message}`);
    });
    child.once("exit", (code, signal) => {
      this.onExit(child, coords, generation, code === null ? `signal ${signal ?? "unknown"}` : `code ${code}`);
    });
    return this.confirm(child, coords, generation);
  }

  private spawnRunner(entry: RunnerEntry, coords: RunnerCoords, secretsFile: string): ChildProcess {
    const { host, dataDir, teeToTerminal } = this.options;
    const legacyArgs = ["runner", "--host", host, "--api-base", coords.apiBase];
    const child = (this.options.spawn ?? spawn)(
      process.execPath,
      [entry.path, ...(entry.kind === "legacy-cli" ? legacyArgs : [])],
      {
        detached: true,
        stdio: ["ignore", "pipe", "pipe", "pipe"],
        env: runnerEnvironment({ ...coords, host, dataDir, secretsFile, parentEnv: process.env }),
      },
    );
    child.unref();
    (parentPipe(child) as Socket | undefined)?.unref();
    // Only an older tool speaks through pipes; the desktop's runner writes its own log.
    logChildOutput(child, { file: join(dataDir, "logs", "runner.log"), tee: teeToTerminal });
    return child;
  }

  private async confirm(child: ChildProcess, coords: RunnerCoords, generation: number): Promise<RunnerStartResult> {
    if (!child.pid) {
      this.child = undefined;
      const note = "runner spawn returned no positive PID; refusing heartbeat confirmation";
      return this.failLaunch(note, coords, generation);
    }
    if (await this.waitForHeartbeat(child, child.pid, coords, generation)) {
      this.liveSince = performance.now();
      this.setStatus("live");
      this.log(`runner live (host=${this.options.host} sandbox=${this.sandboxed ? "per-child" : "off"})`);
      void this.watchHeartbeat(child, child.pid, coords, generation);
      return { started: true, live: true, sandboxed: this.sandboxed };
    }
    if (this.child === child) {
      if (!(await terminateChild(child, STALE_CHILD_GRACE_MS))) {
        return this.refuse("could not confirm the stale runner terminated; refusing to spawn a replacement");
      }
      this.child = undefined;
    }
    if (!this.isCurrent(generation)) return this.superseded();
    return this.failLaunch("runner exited or missed its host heartbeat during startup", coords, generation);
  }

  private async waitForHeartbeat(
    child: ChildProcess,
    pid: number,
    coords: RunnerCoords,
    generation: number,
  ): Promise<boolean> {
    const deadline = performance.now() + this.timing.startupTimeoutMs;
    while (this.owns(child, generation)) {
      const live = await probeRunnerHost(coords, this.options.host, pid).catch(() => false);
      if (live) return this.owns(child, generation);
      if (performance.now() >= deadline) return false;
      await sleep(this.timing.startupPollMs);
    }
    return false;
  }

  private async watchHeartbeat(
    child: ChildProcess,
    pid: number,
    coords: RunnerCoords,
    generation: number,
  ): Promise<void> {
    let misses = 0;
    while (misses < this.timing.watchdogMissLimit) {
      await pause(this.timing.watchdogIntervalMs);
      if (!this.owns(child, generation)) return;
      try {
        misses = (await probeRunnerHost(coords, this.options.host, pid)) ? 0 : misses + 1;
      } catch (error) {
        misses = 0;
        this.log(`runner watchdog could not reach the brain: ${messageOf(error)}`);
      }
    }
    if (!this.owns(child, generation)) return;
    const reason = `runner heartbeat stale for ${misses} watchdog checks`;
    // From here on its exit is ours, not a surprise.
    this.setStatus("starting");
    if (!(await terminateChild(child, STALE_CHILD_GRACE_MS))) {
      return this.degrade(`${reason}; could not confirm the child terminated`);
    }
    if (this.child === child) this.child = undefined;
    this.scheduleRestart(reason, coords, generation);
  }

  private onExit(child: ChildProcess, coords: RunnerCoords, generation: number, reason: string): void {
    this.log(`runner exited (${reason})`);
    if (this.child !== child) return;
    this.child = undefined;
    parentPipe(child)?.destroy();
    if (this.liveSince !== undefined && performance.now() - this.liveSince >= this.timing.restartStableMs) {
      this.consecutiveFailures = 0;
    }
    if (!this.isCurrent(generation) || this.status.phase !== "live") return;
    signalChildTree(child, "SIGKILL");
    this.scheduleRestart(`runner exited unexpectedly (${reason})`, coords, generation);
  }

  private scheduleRestart(reason: string, coords: RunnerCoords, generation: number): void {
    if (!this.isCurrent(generation) || this.scheduledGeneration === generation) return;
    if (this.consecutiveFailures >= this.timing.maxRestartAttempts) {
      this.degrade(`${reason}; automatic restart limit reached`);
      return;
    }
    this.consecutiveFailures += 1;
    const attempt = this.consecutiveFailures;
    const delay = restartDelay(attempt, this.timing, Math.random());
    this.setStatus("backoff", { restartAttempt: attempt, note: `${reason}; retrying in ${delay}ms` });
    this.log(`runner recovery attempt ${attempt}/${this.timing.maxRestartAttempts} in ${delay}ms`);
    this.later(delay, generation, () => this.launch(coords, generation));
  }

  /** Another program runs a runner on this machine: it is left alone and looked at again. */
  private yieldToOutside(coords: RunnerCoords, generation: number): RunnerStartResult {
    const note = "Runner live (started outside the app).";
    this.consecutiveFailures = 0;
    this.sandboxed = false;
    this.degrade(note);
    this.later(this.timing.outsideCheckMs, generation, () => this.launch(coords, generation));
    return { started: false, live: true, sandboxed: false, note };
  }

  private later(delay: number, generation: number, act: () => Promise<unknown>): void {
    this.scheduledGeneration = generation;
    void pause(delay).then(() => {
      if (!this.isCurrent(generation) || this.scheduledGeneration !== generation) return;
      this.scheduledGeneration = undefined;
      return this.enqueue(async () => (this.isCurrent(generation) && !this.isRunning() ? act() : undefined));
    });
  }

  /** What runs for this host already. Nothing, when a runner may be launched. */
  private async discoverIndependent(coords: RunnerCoords, generation: number): Promise<RunnerStartResult | undefined> {
    const state = await this.describe(coords);
    if (!this.isCurrent(generation)) return this.superseded();
    if (!state || IN_FLUX.includes(state.state)) {
      return this.lookAgain(state?.state ?? "unreachable", coords, generation);
    }
    const found = this.judge(state, coords);
    if (this.adopted) void this.watchAdopted(this.adopted, coords, generation);
    return found;
  }

  private async discoverForStop(
    coords: { apiBase: string; operatorToken: string },
    generation: number,
  ): Promise<RunnerStartResult | undefined> {
    const state = await this.describe(coords);
    if (generation !== this.generation) return this.superseded();
    return state ? this.judge(state, coords) : this.adoptionUnavailable();
  }

  private describe(coords: { apiBase: string; operatorToken?: string }): Promise<RunnerRuntimeState | undefined> {
    return createRunnerRuntimeClient(coords)
      .describe(this.options.host)
      .catch(() => undefined);
  }

  private judge(
    state: RunnerRuntimeState,
    coords: { apiBase: string; operatorToken?: string },
  ): RunnerStartResult | undefined {
    if (state.state === "absent" || state.state === "drained") {
      this.unresolvedHost = false;
      return undefined;
    }
    if (!state.runtime || !admissibleIndependent(state, this.options.host, sandboxRequiredByEnv())) {
      const oldWay = state.state === "independent" && !admissiblePosture(state);
      return this.adoptionUnavailable(oldWay ? OLD_CONFINEMENT : undefined);
    }
    this.adopted = { identity: state.runtime, broker: createRunnerRuntimeClient(coords) };
    this.unresolvedHost = false;
    this.adoptionProbes = 0;
    this.sandboxed = state.sandboxed === true;
    this.setStatus("live");
    return { started: false, live: true, sandboxed: this.sandboxed };
  }

  private adoptionUnavailable(note = UNPROVEN_LIFECYCLE): RunnerStartResult {
    this.unresolvedHost = true;
    this.degrade(note);
    return this.notStarted(note);
  }

  /** A runtime that is about to change is asked for again, a bounded number of times. */
  private lookAgain(state: string, coords: RunnerCoords, generation: number): RunnerStartResult {
    const { maxAdoptionProbes: most, adoptionReprobeMs: delay } = this.timing;
    if (this.adoptionProbes >= most) {
      return this.adoptionUnavailable(
        `${UNPROVEN_LIFECYCLE} (the runtime broker still answers '${state}' after ${most} bounded re-probes)`,
      );
    }
    this.unresolvedHost = true;
    this.adoptionProbes += 1;
    const attempt = this.adoptionProbes;
    const note = `the existing runner's lifecycle is not yet provable (broker state '${state}'); re-probing in ${delay}ms (${attempt}/${most})`;
    this.setStatus("backoff", { restartAttempt: attempt, note });
    this.log(`runner adoption re-probe ${attempt}/${most} in ${delay}ms (broker state '${state}')`);
    this.later(
      delay,
      generation,
      async () => (await this.discoverIndependent(coords, generation)) ?? this.launch(coords, generation),
    );
    return this.notStarted(note);
  }

  private async watchAdopted(adopted: AdoptedRunner, coords: RunnerCoords, generation: number): Promise<void> {
    const isWatched = () => this.adopted === adopted && this.isCurrent(generation);
    while (isWatched()) {
      await pause(this.timing.watchdogIntervalMs);
      if (!isWatched()) return;
      const state = await adopted.broker.describe(adopted.identity.host).catch(() => undefined);
      if (!isWatched()) return;
      if (state?.state === "absent") {
        this.adopted = undefined;
        return this.scheduleRestart("the adopted runner is gone", coords, generation);
      }
      this.refreshAdopted(adopted, state);
    }
  }

  private refreshAdopted(adopted: AdoptedRunner, state: RunnerRuntimeState | undefined): void {
    const same = sameRuntime(state?.runtime, adopted.identity);
    if (state && same && admissibleIndependent(state, this.options.host, sandboxRequiredByEnv())) {
      this.unresolvedHost = false;
      this.setStatus("live");
    } else if (same && state?.state === "drained") {
      this.adopted = undefined;
      this.unresolvedHost = false;
      this.setStatus("stopped");
    } else {
      this.adoptionUnavailable();
    }
  }

  /** An adopted runner gets no signals: it is asked to end, and has to say that it did. */
  private async stopAdopted(adopted: AdoptedRunner, graceMs: number, markStopped: boolean): Promise<boolean> {
    const { identity, broker } = adopted;
    const deadline = performance.now() + Math.min(STOP_GRACE_MS, Math.max(0, graceMs));
    try {
      let state = await broker.stop(identity);
      while (sameRuntime(state.runtime, identity) && state.state !== "drained" && performance.now() < deadline) {
        await sleep(STOP_POLL_MS);
        state = await broker.describe(identity.host);
      }
      if (sameRuntime(state.runtime, identity) && state.state === "drained") {
        if (this.adopted === adopted) this.adopted = undefined;
        this.unresolvedHost = false;
        if (markStopped) this.setStatus("stopped");
        return true;
      }
    } catch {
      // Without an answer nothing is proven.
    }
    this.unresolvedHost = true;
    this.degrade(UNPROVEN_DRAIN);
    return false;
  }

  private failLaunch(note: string, coords: RunnerCoords, generation: number): RunnerStartResult {
    this.log(note);
    if (this.isCurrent(generation)) this.scheduleRestart(note, coords, generation);
    else this.setStatus("degraded", { restartAttempt: this.consecutiveFailures, note });
    return this.notStarted(note);
  }

  /** Final for this start: trying again wouldn't help. */
  private refuse(note: string): RunnerStartResult {
    this.degrade(note);
    return this.notStarted(note);
  }

  private degrade(note: string): void {
    if (note !== this.status.note) this.log(note);
    this.setStatus("degraded", { restartAttempt: this.consecutiveFailures, note });
  }

  private notStarted(note: string | undefined): RunnerStartResult {
    return { started: false, live: false, sandboxed: this.sandboxed, note };
  }

  private superseded(): RunnerStartResult {
    return this.notStarted("runner start superseded");
  }

  private runningResult(): RunnerStartResult {
    return { started: false, live: this.status.phase === "live", sandboxed: this.sandboxed, note: this.status.note };
  }

  private setStatus(phase: RunnerStatus["phase"], fields: { restartAttempt?: number; note?: string } = {}): void {
    const { host } = this.options;
    this.status = { phase, host, sandboxed: this.sandboxed, restartAttempt: 0, ...fields };
  }

  private log(line: string): void {
    this.options.onLog?.(line);
  }
}

/** Doubles with each failure; the random part keeps many desktops from asking at the same moment. */
export function restartDelay(
  failures: number,
  { restartBaseMs, restartCapMs }: Pick<typeof RUNNER_TIMING, "restartBaseMs" | "restartCapMs">,
  random: number,
): number {
  const base = Math.min(restartBaseMs * 2 ** (failures - 1), restartCapMs);
  return Math.min(Math.round(base * (1 + random * 0.2)), restartCapMs);
}

/** Closes with the desktop: so the runner learns that it is gone. */
function parentPipe(child: ChildProcess) {
  return child.stdio[3];
}

/** A pause that doesn't keep the desktop from ending. */
function pause(ms: number): Promise<void> {
  return sleep(ms, undefined, { ref: false });
}
