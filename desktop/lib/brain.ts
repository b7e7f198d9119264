/*
 * Keeps one brain process serving a data directory, either by adopting the one its lockfile names
 * or by spawning a child. A start looks for a serving brain first, and what it finds leads to
 * adoption, replacement or a spawn. After that an interval watches an adopted or slow brain, while
 * the exit event reports the loss of a child, and both lead back to `start`, with growing pauses
 * after failures. Quitting either ends the brain, or hands it over so that it outlives the
 * desktop. Nearly every step awaits something, so the code checks `stopped`, the current child or
 * the current timer again afterwards before it acts.
 */
import type { ChildProcess } from "node:child_process";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import {
  type BrainLockfile,
  type BrainStartClaim,
  brainBaseOf,
  isProcessAlive,
  readLiveBrainStartClaim,
  readLiveLockfile,
  readLockfile,
  runtimeDetachUnavailable,
} from "@zova/client";
import { messageOf } from "@zova/client/message-of";
import { adoptionRefusal } from "./brain-adoption.ts";
import { brainFault } from "./brain-fault.ts";
import { createFirstStartReport, type FirstStartReport, startFailureOf } from "./brain-first-start.ts";
import { type BrainHealth, probeBrainHealth } from "./brain-health.ts";
import { brainCoordsFromLock } from "./brain-lock-watch.ts";
import {
  brainEnvironment,
  resolveBrainEntry,
  shouldAdoptAfterExit,
  shouldForceGraphRecoveryAfterExit,
} from "./brain-process.ts";
import { hasExited } from "./child-exit.ts";
import {
  type GraphReadiness,
  type GraphWarmingPoller,
  type GraphWarmingView,
  HIDDEN_GRAPH_WARMING,
  startGraphWarmingPoller,
} from "./graph-warming.ts";
import { logChildOutput } from "./log-sink.ts";
import { prepareChildDetach, type RuntimeDetachHandle } from "./runtime-handoff.ts";
import { spawnBrainRuntime } from "./runtime-process-spawn.ts";
import type { BrainCoords } from "./settings.ts";

/**
 * The message in `findServingBrain` spells this out as 360s, so the two must change together.
 */
const OTHERS_START_LIMIT_MS = 360_000;
const READY_POLL_MS = 250;
const READY_WINDOW_MS = 15_000;
const LATE_READY_POLL_MS = 2000;
const BOOTING_NOTICE_EVERY_MS = 10_000;
const ADOPTED_POLL_MS = 3000;
const STOP_POLL_MS = 100;
const STOP_LIMIT_MS = 5000;
/**
 * The pauses run 1, 2, 4, 8 and 16 s, and from the sixth attempt in a row they stay at 30 s.
 */
const LONGEST_RESTART_PAUSE_MS = 30_000;

export type BrainStatus =
  | { state: "starting" | "booting"; detail: string; elapsedMs: number }
  | { state: "unavailable"; detail: string }
  | { state: "graph"; detail: string; graph: GraphWarmingView };

export interface BrainSupervisorOptions {
  dataDir: string;
  appVersion?: string;
  /** Coordinates found after `start` returned: by a restart, a late readiness or a recovery. */
  onChange?: (coords: BrainCoords) => void;
  onStatus?: (status: BrainStatus) => void;
  onLog?: (line: string) => void;
  /**
   * Without this reader the graph is not watched and no "graph" status is sent.
   */
  readGraphReadiness?: (coords: BrainCoords) => Promise<GraphReadiness>;
  onFirstStart?: (report: FirstStartReport) => void;
  teeToTerminal?: (text: string) => void;
}

/** Adopts the brain that serves the data directory, or starts one, and keeps it running while the desktop does. */
export class BrainSupervisor {
  private readonly options: BrainSupervisorOptions;
  private readonly firstStart: ReturnType<typeof createFirstStartReport>;
  /**
   * Set by the first `start` and kept, so that `resumeSupervision` doesn't launch a brain nobody
   * asked for.
   */
  private started = false;
  /**
   * Set by `standDown` and cleared by `resumeSupervision` alone: a `start` after a stop gives
   * undefined.
   */
  private stopped = false;
  private child: ChildProcess | undefined;
  private childSpawnedAt = 0;
  /**
   * Tells a child that has reported healthy from one that is still booting, which needs the late
   * watch after a refused quit.
   */
  private childReady = false;
  /** The brain that somebody else started here. Kept while it lives, so that a stop also ends one that hangs. */
  private adoptedPid: number | undefined;
  /**
   * Attempts since a brain last became ready or was adopted. It sets the length of the next pause.
   */
  private restarts = 0;
  /** The newest restart: an older one that wakes up finds itself replaced. */
  private pendingRestart: symbol | undefined;
  /**
   * Survives failed restarts and is cleared when an own child becomes ready, so each spawn until
   * then asks for the rebuild.
   */
  private graphRecoveryRequested = false;
  private adoptWatch: NodeJS.Timeout | undefined;
  private lateReadyWatch: NodeJS.Timeout | undefined;
  private lastBootingNoticeAt = 0;
  private graphWarming: { poller: GraphWarmingPoller; coords: BrainCoords } | undefined;
  /**
   * What `standDown` is about to clear, kept so that a refused quit can set it up again.
   */
  private frozenWatches: { adopted: boolean; lateReady: boolean; graphCoords: BrainCoords | undefined } | undefined;

  constructor(options: BrainSupervisorOptions) {
    this.options = options;
    this.firstStart = createFirstStartReport(options.onFirstStart);
  }

  /** Undefined when no brain answers yet: `onChange` tells the coordinates of one that comes later. */
  async start(): Promise<BrainCoords | undefined> {
    this.started = true;
    this.firstStart.begin();
    try {
      const coords = await this.adoptOrSpawn();
      if (coords) {
        this.firstStart.ready();
        this.watchGraphReadiness(coords);
      } else if (this.isLeftAlone()) {
        // Reached when no child, watch or restart is left to carry on, for example when a refused
        // brain could not be stopped.
        this.firstStart.failed("unknown");
      }
      return coords;
    } catch (error) {
      this.firstStart.failed(startFailureOf(error));
      throw error;
    } finally {
      // Runs after a result as well as after an error, and isn't awaited, so the caller gets its
      // answer without the pause. When `maybeRestart` itself made this call, `pendingRestart` is
      // still set and its loop goes on instead of a second one starting.
      if (this.isLeftAlone()) void this.maybeRestart();
    }
  }

  /** Ends supervision and the brain. Settles when the brain is gone, which takes 5 s at most. */
  async stop(): Promise<void> {
    // Must come before `standDown`, which clears the late watch. The snapshot covers a quit where
    // `prepareStop` has cleared it already.
    if (this.lateReadyWatch || this.frozenWatches?.lateReady) this.firstStart.failed("health_timeout");
    this.standDown();
    const { child, adoptedPid } = this;
    // Both fields are emptied before the first await, so the exit handler no longer takes this
    // child for the current one and a second `stop` finds no brain to end.
    this.child = undefined;
    this.adoptedPid = undefined;
    if (child?.pid && !hasExited(child)) await this.endBrain(child.pid);
    // An old pid may belong to another program by now, so it is signalled only while the live
    // lockfile still names it.
    if (adoptedPid && readLiveLockfile(this.options.dataDir)?.pid === adoptedPid) {
      await this.endBrain(adoptedPid);
      this.log(`stopped adopted brain (pid ${adoptedPid}) — the desktop owns its profile's lifecycle`);
    }
  }

  /** First step of a quit that stops the brain: it still runs, but nothing brings it back from here on. */
  prepareStop(): void {
    // A second call would replace the snapshot with one of watches that are already cleared.
    if (this.stopped) return;
    this.frozenWatches = {
      adopted: this.adoptWatch !== undefined,
      lateReady: this.lateReadyWatch !== undefined,
      graphCoords: this.graphWarming?.coords,
    };
    this.standDown();
  }

  /** Undoes `prepareStop` after a refused quit. A brain that was lost meanwhile comes back. */
  resumeSupervision(): void {
    if (!this.stopped) return;
    // Comes first because `supervises` and `isLeftAlone` are both false while this is set.
    this.stopped = false;
    const frozen = this.frozenWatches;
    this.frozenWatches = undefined;
    // Without a snapshot it was not `prepareStop` that ended supervision, so no watch is set up
    // again.
    if (!frozen) return;
    const lock = readLiveLockfile(this.options.dataDir);
    if (frozen.adopted && lock && lock.pid === this.adoptedPid) this.watchAdopted(brainBaseOf(lock));
    // Also covers a quit that interrupted the first 15 s, before any late watch existed.
    if (this.child && !this.childReady) this.watchLateReady(this.child);
    // A child that exited during the quit was cleared without a restart, and an adopted brain that
    // vanished got no watch above. Both cases are picked up here.
    if (this.isLeftAlone()) void this.maybeRestart();
    else if (frozen.graphCoords) this.watchGraphReadiness(frozen.graphCoords);
  }

  /** A test that stays true while the same brain serves at the same place. */
  captureRuntimeIdentity(): () => boolean {
    // An own child is identified by its process object. An adopted one has none, so its lockfile
    // is compared too, which catches a changed port or token.
    const readIdentity = () => ({
      child: this.childReady ? this.child : undefined,
      adoptedPid: this.adoptedPid,
      lock: this.adoptedPid ? readLockfile(this.options.dataDir) : undefined,
    });
    const then = readIdentity();
    return () => {
      const now = readIdentity();
      if (now.child !== then.child || now.adoptedPid !== then.adoptedPid) return false;
      return !now.adoptedPid || isSameBrain(then.lock, now.lock);
    };
  }

  /** Hands the brain over, so that it lives on without the desktop. With `force` an own brain is stopped instead. */
  async prepareDetach(force = false): Promise<RuntimeDetachHandle> {
    const { child } = this;
    // An own child comes first. This path also serves when there is no brain at all.
    if (!child) return this.leaveAdoptedRunning();
    if (force) {
      this.log("quit: stopping owned brain after unacknowledged handoff");
      // Cleared so that `stop` ends the own child and leaves a brain started by others alone.
      this.adoptedPid = undefined;
      await this.stop();
      return { current: () => true, commit: async () => {}, forget: () => {} };
    }
    // The handoff relies on `supervises`, which is false after `prepareStop`, so a quit must be
    // taken back first.
    if (this.stopped) throw runtimeDetachUnavailable();
    const { handle } = await prepareChildDetach(child, {
      current: () => this.supervises(child),
      letGo: () => {
        // Forgetting the child is what lets it live: a later `stop` has no pid to end, and its
        // exit no longer causes a restart.
        this.standDown();
        this.child = undefined;
      },
    });
    return handle;
  }

  private leaveAdoptedRunning(): RuntimeDetachHandle {
    const current = this.captureRuntimeIdentity();
    return {
      current,
      commit: async () => {},
      forget: () => {
        // If the brain changed after the handle was made, the promise to leave that one running no
        // longer fits.
        if (!current()) throw runtimeDetachUnavailable();
        this.standDown();
        this.adoptedPid = undefined;
        this.log("quit: adopted brain left running");
      },
    };
  }

  private async adoptOrSpawn(): Promise<BrainCoords | undefined> {
    this.clearWatches();
    const serving = await this.findServingBrain();
    // Undefined here means there are no coordinates yet. Unless supervision has stopped, `start`
    // then schedules a retry.
    if (this.stopped || serving === "never ready") return undefined;
    if (serving === "none") return this.spawnAndWait();

    const { lock, health } = serving;
    if (!health.runtime) this.log("could not read brain runtime — adopting with this attribution gap");
    const { runtime = {} } = health;
    const refusal = adoptionRefusal(runtime, this.options.appVersion);
    if (refusal) return this.replaceRefusedBrain(lock, refusal);
    if (!runtime.version && !runtime.bundlePath && !runtime.bundleState) {
      this.log("brain bundle unprovable: pre-R1 brain reports no runtime identity — adopting with this gap");
    }
    this.log(`adopted running brain on port ${lock.port}`);
    this.adoptedPid = lock.pid;
    this.restarts = 0;
    // An adopted brain is no child of this process, so no exit event tells of its end and it has
    // to be polled.
    this.watchAdopted(brainBaseOf(lock));
    return brainCoordsFromLock(lock);
  }

  /** While another process starts a brain here, that one is waited for. */
  private async findServingBrain(): Promise<{ lock: BrainLockfile; health: BrainHealth } | "none" | "never ready"> {
    const since = Date.now();
    let claim: BrainStartClaim | undefined;
    while (true) {
      const lock = readLiveLockfile(this.options.dataDir);
      const health = lock && (await probeBrainHealth(brainBaseOf(lock)));
      if (health) return { lock, health };
      // Keeps the last claim seen when it can no longer be read, so the wait goes on while its
      // process lives and hasn't answered yet.
      claim = readLiveBrainStartClaim(this.options.dataDir) ?? claim;
      // A dead claimant will not finish its start, so the caller may spawn a brain of its own.
      if (this.stopped || !claim || !isProcessAlive(claim.pid)) return "none";
      if (Date.now() - since >= OTHERS_START_LIMIT_MS) {
        this.firstStart.failed("health_timeout");
        this.giveUp(`ZOVA brain (pid ${claim.pid}) is still starting after waiting 360s; no healthy lockfile`);
        return "never ready";
      }
      // For display alone, as the limit above counts from `since`. An unreadable date falls back
      // to `since`, and a claim dated in the future shows 0. A claim 12.4 s old reads "(12s)".
      const elapsedMs = Math.max(0, Date.now() - (Date.parse(claim.startedAt) || since));
      const detail = `ZOVA is starting (${Math.floor(elapsedMs / 1000)}s)…`;
      this.options.onStatus?.({ state: "starting", detail, elapsedMs });
      await sleep(1000);
    }
  }

  private async replaceRefusedBrain(lock: BrainLockfile, reason: string): Promise<BrainCoords | undefined> {
    this.log(`refused to adopt running brain: ${reason}`);
    // The health request took time, and another brain may have taken over meanwhile. The retry
    // after this return then meets that one.
    if (!isSameBrain(lock, readLockfile(this.options.dataDir))) {
      this.log("brain lock changed during adoption check — leaving replacement alone");
      return undefined;
    }
    if (!signal(lock.pid, "SIGTERM")) {
      this.log("could not stop refused brain — replacement not started");
      return undefined;
    }
    if (!(await isGoneInTime(lock.pid))) {
      this.giveUp("refused brain is still running after 5s — replacement not started");
      return undefined;
    }
    // The wait may have lasted 5 s, long enough for a stop to come in between.
    return this.stopped ? undefined : this.spawnAndWait();
  }

  private watchAdopted(base: string): void {
    clearInterval(this.adoptWatch);
    const watch = setInterval(async () => {
      // A port that answers proves nothing alone: another program may have taken it over.
      if (this.adoptedPid && isProcessAlive(this.adoptedPid) && (await probeBrainHealth(base))) return;
      // Ticks overlap when a probe takes longer than the interval. The first to get here clears
      // the watch, so later ones, and those of a watch that was replaced, end without a second
      // recovery.
      if (this.adoptWatch !== watch) return;
      clearInterval(watch);
      this.adoptWatch = undefined;
      this.log("adopted brain went away, recovering");
      await this.recover("adopted-brain watch tick failed");
    }, ADOPTED_POLL_MS).unref();
    this.adoptWatch = watch;
  }

  private async recover(failure: string): Promise<void> {
    try {
      const coords = await this.start();
      // The caller of the first `start` has its answer already, so coordinates found now go out
      // this way. An error is just logged, since the retry doesn't depend on it.
      if (coords) this.options.onChange?.(coords);
    } catch (error) {
      this.log(`${failure}: ${messageOf(error)}`);
    }
  }

  /** Tries until a brain runs or its start is being watched, with pauses that grow to 30 s. */
  private async maybeRestart(): Promise<void> {
    if (this.stopped) return;
    const restart = Symbol();
    // Replaces any older restart, whose loop ends when it next compares its symbol.
    this.pendingRestart = restart;
    while (this.pendingRestart === restart) {
      // `restarts` is 0 at first, which gives 1000 ms. At 5 the formula gives 32000, cut to 30000.
      const pause = Math.min(1000 * 2 ** this.restarts, LONGEST_RESTART_PAUSE_MS);
      this.restarts += 1;
      this.log(`restarting brain in ${pause}ms (attempt ${this.restarts})`);
      await sleep(pause, undefined, { ref: false });
      if (this.pendingRestart !== restart) return;
      await this.recover("brain restart failed");
      // A child or an adopted brain under watch ends the loop, even if it isn't ready yet. If
      // neither exists, the next round follows with a longer pause. A child that exited during the
      // call has already begun a newer restart.
      if (this.pendingRestart === restart && (this.child || this.adoptWatch)) this.pendingRestart = undefined;
    }
  }

  private async spawnAndWait(): Promise<BrainCoords | undefined> {
    const entry = resolveBrainEntry(process.env, import.meta.dirname);
    if (!entry) {
      this.firstStart.failed("bundle_missing");
      this.log("could not locate the brain entrypoint (set ZOVA_BRAIN_ENTRY)");
      const detail =
        "ZOVA could not find the brain to start (its backend bundle is missing). Reinstall ZOVA, or set ZOVA_BRAIN_ENTRY to backend/dist/index.";
      this.options.onStatus?.({ state: "unavailable", detail });
      return undefined;
    }
    const child = this.spawnChild(entry);
    // Makes 60 polls of 250 ms. Time spent in the health requests isn't counted, so the window can
    // last longer than 15 s.
    for (let waited = 0; waited < READY_WINDOW_MS; waited += READY_POLL_MS) {
      await sleep(READY_POLL_MS);
      const lock = await this.readHealthyLockOf(child);
      // Asked after the awaits, so a child that exited or a stop that came during the probe isn't
      // reported as ready.
      if (!this.supervises(child)) return undefined;
      if (!lock) continue;
      this.log(`brain ready on port ${lock.port}`);
      return this.takeReadyChild(lock);
    }
    this.log("brain did not report healthy within 15s");
    // The child stays current, so it counts as being waited for and no second brain is spawned
    // beside it.
    this.watchLateReady(child);
    return undefined;
  }

  private spawnChild(entry: string): ChildProcess {
    const { dataDir, appVersion } = this.options;
    const env = brainEnvironment({
      dataDir,
      appVersion,
      recoverGraph: this.graphRecoveryRequested,
      parentEnv: process.env,
    });
    const child = spawnBrainRuntime(process.execPath, [entry], {
      cwd: dataDir,
      env,
      stdio: ["ignore", "pipe", "pipe"],
    });
    this.child = child;
    this.childReady = false;
    this.childSpawnedAt = Date.now();
    // A living one is kept, so that `stop` can still end it if this child is refused.
    if (this.adoptedPid && !isProcessAlive(this.adoptedPid)) this.adoptedPid = undefined;
    // Only a brain without a runtime entry speaks through pipes.
    logChildOutput(child, { file: join(dataDir, "logs", "brain.log"), tee: this.options.teeToTerminal });
    child.once("exit", (code, signalName) => this.onExit(child, code, signalName));
    // Node throws an error event that has no listener, so this one also protects the desktop from
    // failures other than a failed launch.
    child.on("error", (error) => {
      this.log(`brain process error: ${error.message}`);
      // A program that can't be executed never exits: this is the only word of it.
      if (child.pid === undefined) this.onExit(child, 1, null);
    });
    this.options.onStatus?.({ state: "booting", detail: "starting", elapsedMs: 0 });
    return child;
  }

  private onExit(child: ChildProcess, code: number | null, signalName: NodeJS.Signals | null): void {
    this.log(`brain exited (code ${code ?? "signal"})`);
    if (shouldForceGraphRecoveryAfterExit(code, signalName, this.stopped)) {
      this.graphRecoveryRequested = true;
      this.log("unexpected native brain exit; rebuilding the derived graph before restart");
    }
    if (shouldAdoptAfterExit(code)) {
      // Just remembers the pid for `stop`. The adoption itself happens in the next `start`, if
      // that brain answers.
      this.adoptedPid ??= readLiveLockfile(this.options.dataDir)?.pid;
      this.log(
        "brain refused to start: another brain owns this data dir — adopting the running one instead of spawning",
      );
    }
    // `stop` and a handoff drop the child before it exits, so its end needs no restart or status.
    if (this.child !== child) return;
    this.child = undefined;
    this.clearGraphWarming();
    if (this.stopped) return;
    // After a clean exit the next start decides how the first one ended.
    if (code !== 0) this.firstStart.failed("exit_nonzero");
    const fault = code === 0 ? undefined : brainFault(this.options.dataDir, child.pid);
    // Reads the late watch before it is cleared below, as that is how an exit during a slow start
    // is told from a later one.
    const event = this.lateReadyWatch ? "the brain exited before it became ready" : "the brain exited";
    const what = fault ? `${event}: ${fault}` : event;
    this.clearLateReadyWatch();
    this.log(`${what} — the supervisor is restarting it`);
    const detail = `${what} — ZOVA is restarting it; check the brain log if this repeats`;
    this.options.onStatus?.({ state: "unavailable", detail });
    void this.maybeRestart();
  }

  private watchLateReady(child: ChildProcess): void {
    if (!this.supervises(child)) return;
    // Zero makes the first unsuccessful poll report at once, without waiting out the notice
    // interval.
    this.lastBootingNoticeAt = 0;
    const watch = setInterval(async () => {
      const lock = await this.readHealthyLockOf(child);
      // The child may have exited, or supervision ended, during the probe. Either one clears the
      // watch, and this result is then void.
      if (this.lateReadyWatch !== watch) return;
      if (!lock) return this.noteStillBooting(child);
      this.clearLateReadyWatch();
      this.firstStart.ready();
      this.log(`brain became ready late on port ${lock.port} — adopting its coordinates now`);
      const coords = this.takeReadyChild(lock);
      this.watchGraphReadiness(coords);
      this.options.onChange?.(coords);
    }, LATE_READY_POLL_MS).unref();
    this.lateReadyWatch = watch;
  }

  private noteStillBooting(child: ChildProcess): void {
    // Polls come every 2 s but notices at least 10 s apart, so roughly every fifth poll is
    // reported.
    if (Date.now() - this.lastBootingNoticeAt < BOOTING_NOTICE_EVERY_MS) return;
    this.lastBootingNoticeAt = Date.now();
    const elapsedMs = Date.now() - this.childSpawnedAt;
    this.log(`brain still starting after ${Math.round(elapsedMs / 1000)}s — no healthy lockfile yet`);
    // The lockfile names the child before its health is good, so it tells a brain that is loading
    // from one that hasn't opened its port.
    const listens = readLiveLockfile(this.options.dataDir)?.pid === child.pid;
    const detail = listens ? "listening, replaying memory and opening the graph" : "waiting for the brain to listen";
    this.options.onStatus?.({ state: "booting", detail, elapsedMs });
  }

  private takeReadyChild(lock: BrainLockfile): BrainCoords {
    this.childReady = true;
    // The own child now serves the directory, so a pid remembered from an earlier brain must not
    // be ended by `stop`.
    this.adoptedPid = undefined;
    this.restarts = 0;
    this.graphRecoveryRequested = false;
    return brainCoordsFromLock(lock);
  }

  private watchGraphReadiness(coords: BrainCoords): void {
    this.clearGraphWarming();
    const { readGraphReadiness, onStatus } = this.options;
    if (!readGraphReadiness || this.stopped) return;
    const publish = (graph: GraphWarmingView) => onStatus?.({ state: "graph", detail: graph.label, graph });
    // Hides what an earlier poller showed until the new one has read something. A copy is sent, so
    // a receiver can't change the shared constant.
    publish({ ...HIDDEN_GRAPH_WARMING });
    const poller = startGraphWarmingPoller({
      read: () => readGraphReadiness(coords),
      isActive: () => !this.stopped,
      publish,
    });
    this.graphWarming = { poller, coords };
  }

  /** Nobody serves, starts or waits for a brain, though it should run. */
  private isLeftAlone(): boolean {
    // Looks at the watch and not at `adoptedPid`, which is kept for a hanging brain that serves
    // nobody.
    return this.started && !this.stopped && !this.child && !this.adoptWatch && !this.pendingRestart;
  }

  private supervises(child: ChildProcess): boolean {
    return !this.stopped && this.child === child;
  }

  private standDown(): void {
    this.stopped = true;
    // A restart that is asleep finds its symbol gone when it wakes, and ends.
    this.pendingRestart = undefined;
    this.clearWatches();
  }

  private clearWatches(): void {
    clearInterval(this.adoptWatch);
    this.adoptWatch = undefined;
    this.clearLateReadyWatch();
    this.clearGraphWarming();
  }

  private clearLateReadyWatch(): void {
    clearInterval(this.lateReadyWatch);
    this.lateReadyWatch = undefined;
  }

  private clearGraphWarming(): void {
    this.graphWarming?.poller.stop();
    this.graphWarming = undefined;
  }

  private async readHealthyLockOf(child: ChildProcess): Promise<BrainLockfile | undefined> {
    const lock = readLiveLockfile(this.options.dataDir);
    // A lockfile left by an earlier brain or written by another one says nothing about this child.
    if (!lock || lock.pid !== child.pid) return undefined;
    return (await probeBrainHealth(brainBaseOf(lock))) && lock;
  }

  private async endBrain(pid: number): Promise<void> {
    // Each signal gets its own wait. A brain that is already gone counts as signalled and returns
    // here at once.
    if (signal(pid, "SIGTERM") && (await isGoneInTime(pid))) return;
    signal(pid, "SIGKILL");
    const gone = await isGoneInTime(pid);
    this.log(`brain (pid ${pid}) did not stop within 5s — ${gone ? "ended it by force" : "it is still running"}`);
  }

  /**
   * Reports one failed attempt but doesn't end supervision: `start` still schedules the next try.
   */
  private giveUp(reason: string): void {
    this.log(reason);
    this.options.onStatus?.({ state: "unavailable", detail: reason });
  }

  private log(line: string): void {
    this.options.onLog?.(line);
  }
}

function isSameBrain(one: BrainLockfile | undefined, other: BrainLockfile | undefined): boolean {
  if (!one || !other) return false;
  // Pids and ports can be used again by a later brain, so the token has to match as well.
  return one.pid === other.pid && one.port === other.port && one.token === other.token;
}

/** False when a living process can't be signalled. */
function signal(pid: number, name: NodeJS.Signals): boolean {
  try {
    process.kill(pid, name);
    return true;
  } catch (error) {
    // ESRCH means there is no such process, which is what the signal was meant to bring about.
    // Other errors, such as missing permission, give false.
    return (error as NodeJS.ErrnoException).code === "ESRCH";
  }
}

async function isGoneInTime(pid: number): Promise<boolean> {
  // Checks before each sleep, so a process that is already gone costs no wait. A living one gets
  // 50 pauses of 100 ms.
  for (let waited = 0; waited < STOP_LIMIT_MS && isProcessAlive(pid); waited += STOP_POLL_MS) await sleep(STOP_POLL_MS);
  return !isProcessAlive(pid);
}
