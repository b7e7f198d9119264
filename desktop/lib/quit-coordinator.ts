/** "detach" leaves the runtime running, "stop" ends it, "cancel" goes on as if nobody had asked. */
export type QuitMode = "detach" | "stop";

export interface QuitAttempt {
  mode: QuitMode;
  /** Supervision was given up: when the quit is refused it has to be taken up again. */
  relinquished: boolean;
}

export interface QuitOperations {
  /** Asks the person when the quit shall stop the runtime as well. */
  choose(wantsStop: boolean): Promise<QuitMode | "cancel">;
  /** Hands the runtime over. */
  detach(): Promise<void>;
  /** What a stop does while supervision still holds. */
  beforeStop(): Promise<void>;
  stopMonitor(): void | Promise<void>;
  onBegin(mode: QuitMode): void | Promise<void>;
  drainRunner(): Promise<void>;
  stopBrain(): Promise<void>;
  quit(): void;
  /** Cancelled, refused or failed: the application stays open. */
  onStay(): void;
  /** Takes up again what the attempt had ended. */
  onRefused(attempt: QuitAttempt): void | Promise<void>;
  onError(error: unknown): void;
  onDetachError(error: unknown): void;
}

export const QUIT_SOURCE_CHANGED = "runtime_quit_source_changed";

/**
 * Answers the one way to quit. The application ends once the runtime was handed over or stopped, and stays when a
 * stop can't be proven. Wishes to quit that come meanwhile are dropped.
 */
export function createQuitCoordinator(operations: QuitOperations) {
  let quitting = false;

  async function attemptQuit(attempt: QuitAttempt): Promise<void> {
    const stops = attempt.mode === "stop";
    await (stops ? operations.beforeStop() : operations.detach());
    attempt.relinquished = true;
    await operations.stopMonitor();
    await operations.onBegin(attempt.mode);
    if (!stops) return;
    await operations.drainRunner();
    await operations.stopBrain();
  }

  function stay(): void {
    quitting = false;
    operations.onStay();
  }

  async function refuse(attempt: QuitAttempt | undefined, error: unknown): Promise<void> {
    stay();
    const sourceChanged = attempt?.mode === "detach";
    if (sourceChanged) {
      console.log(
        `[desktop] Quit refused: profile switched during detach handoff; views will be restored. message=${QUIT_SOURCE_CHANGED}`,
      );
    }
    try {
      if (attempt) await operations.onRefused(attempt);
    } catch (failure) {
      operations.onError(failure);
    }
    if (!sourceChanged) operations.onError(error);
  }

  async function run(wantsStop: boolean): Promise<void> {
    let attempt: QuitAttempt | undefined;
    try {
      const mode = await operations.choose(wantsStop);
      if (mode === "cancel") return stay();
      attempt = { mode, relinquished: false };
      await attemptQuit(attempt);
    } catch (error) {
      if (attempt?.mode !== "detach" || isSourceChange(error)) return refuse(attempt, error);
      // A runtime that can't be handed over doesn't hold the person back.
      operations.onDetachError(error);
    }
    operations.quit();
  }

  return (wantsStop = false): void => {
    if (quitting) return;
    quitting = true;
    void run(wantsStop);
  };
}

function isSourceChange(error: unknown): boolean {
  return error instanceof Error && error.message === QUIT_SOURCE_CHANGED;
}
