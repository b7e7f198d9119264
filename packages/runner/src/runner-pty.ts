/*
 * Gives the runner a function that starts programs in a terminal, or undefined where the terminal
 * library doesn't load. `loadRunnerPtySpawn` imports the library at run time, and
 * `runnerPtySpawnFromModule` wraps each terminal it makes in a small handle. The import here is of
 * a type and is erased, so a machine without the library can still load this module.
 */
import type { IPty } from "@lydell/node-pty";
import { messageOf } from "@zova/client/message-of";

const LIBRARY = "@lydell/node-pty";

interface PtyOptions {
  file: string;
  args: string[];
  cols: number;
  rows: number;
  cwd?: string;
  env: Record<string, string>;
}

interface PtyHandle {
  pid: number;
  write(data: string): void;
  resize(cols: number, rows: number): void;
  kill(signal: NodeJS.Signals): void;
  /**
   * Listeners stay for good: the handle drops what the library returns for removing them.
   */
  onData(listener: (data: string) => void): void;
  onExit(listener: (exit: { exitCode: number; signal?: number }) => void): void;
}

export type RunnerPtySpawn = (options: PtyOptions) => PtyHandle;

interface PtyLibrary {
  spawn(file: string, args: string[], options: object): Pick<IPty, keyof PtyHandle>;
}

/** Undefined when this machine can't make terminals; that is said once. */
export async function loadRunnerPtySpawn(log: (note: string) => void): Promise<RunnerPtySpawn | undefined> {
  try {
    return runnerPtySpawnFromModule(await import("@lydell/node-pty"));
  } catch (error) {
    log(
      `real vendor terminal unavailable (${LIBRARY} failed to load: ${messageOf(error)}); one-shot vendor children run on pipes. The live pane still fills — it does NOT fall back to the recorded stream — but a lane whose viewer pins the source terminal's grid will render that pipe output at a fixed width it never had`,
    );
    return undefined;
  }
}

export function runnerPtySpawnFromModule(library: PtyLibrary): RunnerPtySpawn {
  return ({ file, args, cols, rows, cwd, env }) => {
    // An undefined or empty `cwd` is left out altogether, so the library's default applies. The
    // environment is copied, which keeps the caller's object out of the library's hands.
    const pty = library.spawn(file, args, { name: "xterm-256color", cols, rows, ...(cwd && { cwd }), env: { ...env } });
    return {
      pid: pty.pid,
      write: (data) => pty.write(data),
      resize: (columns, lines) => pty.resize(columns, lines),
      kill: (signal) => pty.kill(signal),
      onData: (listener) => void pty.onData(listener),
      // The library answers 0 for "no signal".
      onExit: (listener) =>
        void pty.onExit(({ exitCode, signal }) => listener({ exitCode, ...(signal && { signal }) })),
    };
  };
}
