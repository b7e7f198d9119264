import { Socket } from "node:net";
import { terminateLanePtyChildren } from "@zova/adapters/pty-children";

const PARENT_PIPE = 3;
const FORCE_AFTER_MS = 10_000;

/** Ends the agents, then this process with all that it started. Works once. */
export function createParentLossHandler(deadlineMs = FORCE_AFTER_MS): () => void {
  let lost = false;
  return () => {
    if (lost) return;
    lost = true;
    terminateLanePtyChildren();
    setTimeout(() => {
      terminateLanePtyChildren();
      if (!signalOwnGroup("SIGKILL")) process.exit(1);
    }, deadlineMs);
    if (!signalOwnGroup("SIGTERM")) process.kill(process.pid, "SIGTERM");
  };
}

/** The pipe from the desktop closes when the desktop is gone, however it ended. Answers a function that ends the watch. */
export function watchRunnerParent(
  onParentGone: () => void,
  createPipe = () => new Socket({ fd: PARENT_PIPE }),
): () => void {
  let watching = true;
  const stop = () => {
    watching = false;
  };
  const onGone = () => {
    if (!watching) return;
    stop();
    onParentGone();
  };
  try {
    const pipe = createPipe().once("end", onGone).once("close", onGone).on("error", stop).resume();
    return () => {
      stop();
      pipe.destroy();
    };
  } catch {
    // Started without the pipe: nobody to watch.
    return stop;
  }
}

function signalOwnGroup(signal: NodeJS.Signals): boolean {
  try {
    process.kill(-process.pid, signal);
    return true;
  } catch {
    return false;
  }
}
