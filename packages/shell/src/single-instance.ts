import { createHash } from "node:crypto";
import { chmodSync, closeSync, mkdirSync, openSync, realpathSync, rmSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { setTimeout as sleep } from "node:timers/promises";

export interface SingleInstance {
  release(): void;
}

export interface SingleInstanceOptions {
  dataDir: string;
  onSecondLaunch(argv: readonly string[], cwd: string): void;
}

const ANSWER = "ok";
const HANDOVER_LIMIT_MS = 5000;
/** More than any command line. */
const MOST_LENGTH = 4 * 1024 * 1024;

/** The lock on a data directory, or null when a running program holds it and has been told about this start. */
export async function holdSingleInstance(options: SingleInstanceOptions): Promise<SingleInstance | null> {
  mkdirSync(options.dataDir, { recursive: true, mode: 0o700 });
  const dataDir = realpathSync(options.dataDir);
  // A socket's path may have 107 characters: reached through the open directory, it is always short.
  const directory = openSync(dataDir, "r");
  const meetingPoint = `/proc/self/fd/${directory}/instance.sock`;

  const lock = await takeName(dataDir);
  if (!lock) {
    await handOver(meetingPoint, { argv: process.argv, cwd: process.cwd() }).finally(() => closeSync(directory));
    return null;
  }
  const server = await listenForLaunches(meetingPoint, options.onSecondLaunch);
  return {
    release() {
      server.close();
      lock.close();
      closeSync(directory);
    },
  };
}

/** An abstract socket: the kernel frees its name at any death, so no stale lock is left. Nothing is ever said over it. */
function takeName(dataDir: string): Promise<Server | null> {
  const key = createHash("sha256").update(dataDir).digest("hex").slice(0, 32);
  return new Promise((resolve, reject) => {
    const lock = createServer((stranger) => stranger.destroy());
    lock.once("error", (error: NodeJS.ErrnoException) => (error.code === "EADDRINUSE" ? resolve(null) : reject(error)));
    lock.listen(`\0zova-${process.getuid?.()}-${key}`, () => resolve(lock.unref()));
  });
}

function listenForLaunches(path: string, onSecondLaunch: SingleInstanceOptions["onSecondLaunch"]): Promise<Server> {
  const server = createServer((socket) => {
    let text = "";
    socket.setEncoding("utf8").on("error", () => socket.destroy());
    socket.on("data", (chunk: string) => {
      text += chunk;
      if (text.length > MOST_LENGTH) socket.destroy();
      if (!text.endsWith("\n")) return;
      const launch = readLaunch(text);
      socket.end(ANSWER);
      if (launch) onSecondLaunch(launch.argv, launch.cwd);
    });
  });
  rmSync(path, { force: true });
  return new Promise((resolve, reject) => {
    server.once("error", reject);
    server.listen(path, () => {
      chmodSync(path, 0o600);
      resolve(server.unref());
    });
  });
}

function readLaunch(text: string): { argv: string[]; cwd: string } | null {
  try {
    const { argv, cwd } = JSON.parse(text);
    return Array.isArray(argv) && typeof cwd === "string" ? { argv: argv.map(String), cwd } : null;
  } catch {
    return null;
  }
}

async function handOver(path: string, launch: { argv: string[]; cwd: string }): Promise<void> {
  const end = Date.now() + HANDOVER_LIMIT_MS;
  // The winner of a race may not listen yet.
  while (Date.now() < end) {
    if (await tell(path, launch)) return;
    await sleep(40);
  }
  throw new Error("ZOVA is already running but doesn't answer. End that process, then start ZOVA again.");
}

function tell(path: string, launch: { argv: string[]; cwd: string }): Promise<boolean> {
  return new Promise((resolve) => {
    let answer = "";
    const socket = connect(path, () => socket.write(`${JSON.stringify(launch)}\n`));
    socket.setTimeout(HANDOVER_LIMIT_MS, () => socket.destroy());
    socket.setEncoding("utf8").on("data", (chunk: string) => (answer += chunk));
    socket.on("error", () => socket.destroy()).on("close", () => resolve(answer === ANSWER));
  });
}
