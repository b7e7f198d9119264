import { type ChildProcess, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync, renameSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import type { Readable } from "node:stream";
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import { FAMILY_MARK } from "@zova/core/process-family";
import { redactedTail } from "@zova/core/redact";
import type { AgentJob } from "./agent-session.ts";
import { agentTools } from "./agent-tools.ts";
import { borrowFiles } from "./borrow-files.ts";
import type { Conversation, ToolEvent } from "./conversation.ts";
import type { Launch, LaunchFile } from "./launch.ts";
import { endPtyChild, trackLanePtyChild } from "./pty-children.ts";
import { readLines } from "./read-lines.ts";
import { plainText } from "./tool-call.ts";

const ERROR_TAIL = 4096;
const END_PATIENCE_MS = 5000;
/** What a tool leaves behind after its own end, such as a server that it started, gets this long. */
const LEFTOVER_PATIENCE_MS = 2000;

export interface ToolRun {
  pid: number | undefined;
  talk: Conversation["talk"];
  endPatienceMs: number;
  /** Nothing more will be said: the tool ends by itself. */
  close(): void;
  /** Asks it and every process that it started to end, and makes them when the time is over. */
  stop(patienceMs: number): Promise<void>;
  /** Settles when no process of it is left. */
  ended: Promise<{ exitCode: number; errorTail: string }>;
}

/** Starts a vendor's tool once, and hands on what it tells. The tool isn't read further while a promise of `onEvent` is open. */
export function runAgentTool(job: AgentJob, onEvent: (event: ToolEvent) => void | Promise<void>): ToolRun {
  const tool = agentTools[job.vendor];
  const mark = randomUUID();
  const launch = tool.compile(job);
  const conversation = tool.converse(job, {
    write: (record) => void (child.stdin?.writable && child.stdin.write(`${JSON.stringify(record)}\n`)),
    emit: async (events) => void (await Promise.all(events.map(onEvent))),
    env: launch.env,
  });
  writeFiles(launch.files, mark);
  const putBack = borrowFiles(launch.borrowed ?? []);
  const child = start(launch, job.cwd, mark);

  /** A record that isn't as it should be is passed over: these tools change often. */
  const hear =
    <Told>(read: (told: Told) => ToolEvent[]) =>
    (told: Told) => {
      let events: ToolEvent[] = [];
      try {
        events = read(told);
      } catch {}
      return events.map(onEvent).find((open) => open instanceof Promise);
    };
  let errorTail = "";
  const heard = [
    eachLine(child.stdout, hear(conversation.readOutput)),
    eachLine(child.stderr, (line) => {
      errorTail = `${errorTail}${line}\n`.slice(-ERROR_TAIL);
      return undefined;
    }),
  ];
  conversation.talk?.open();

  const forget = child.pid === undefined ? undefined : trackLanePtyChild(child.pid, mark);
  const end = async (patienceMs: number) => {
    if (child.pid !== undefined) await endPtyChild(child.pid, mark, patienceMs);
  };
  const ended = exitOf(child, job).then(async ({ exitCode, error }) => {
    await end(LEFTOVER_PATIENCE_MS);
    await Promise.all(heard);
    if (conversation.readExit) hear(conversation.readExit)(exitCode);
    forget?.();
    putBack();
    return { exitCode, errorTail: error ?? redactedTail(plainText(errorTail), ERROR_TAIL).trim() };
  });

  return {
    pid: child.pid,
    talk: conversation.talk,
    endPatienceMs: conversation.endPatienceMs ?? END_PATIENCE_MS,
    close: () => void child.stdin?.end(),
    stop: end,
    ended,
  };
}

function writeFiles(files: readonly LaunchFile[], mark: string): void {
  for (const one of files) {
    mkdirSync(dirname(one.path), { recursive: true, mode: 0o700 });
    // Put in place whole: other jobs may be reading the one before.
    const fresh = `${one.path}.${mark}`;
    if ("linkTo" in one) symlinkSync(one.linkTo, fresh);
    else writeFileSync(fresh, one.content, { mode: 0o600 });
    renameSync(fresh, one.path);
  }
}

function start({ file, args, env, stdin }: Launch, cwd: string, mark: string): ChildProcess {
  // A session of its own: a signal to the runner isn't one to the agent.
  const child = spawn(file, args, { cwd, env: { ...env, [FAMILY_MARK]: mark }, detached: true, stdio: "pipe" });
  // It may end before it has read everything.
  child.stdin.on("error", () => {});
  // These tools wait for the end of an open input, even with their prompt at hand.
  if (stdin !== undefined) child.stdin.end(stdin);
  return child;
}

async function eachLine(stream: Readable | null, onLine: (line: string) => Promise<void> | undefined): Promise<void> {
  if (!stream) return;
  for await (const line of readLines(stream)) {
    const open = onLine(line);
    if (open) await open;
  }
}

function exitOf(child: ChildProcess, { vendor, cwd }: AgentJob): Promise<{ exitCode: number; error?: string }> {
  const { displayName, readiness } = VENDOR_REGISTRY[vendor];
  return new Promise((resolve) => {
    child.once("exit", (code) => resolve({ exitCode: code ?? 1 }));
    child.once("error", ({ code, message }: NodeJS.ErrnoException) => {
      const missing = existsSync(cwd)
        ? `${displayName} is not installed: ${readiness.installHint}.`
        : `The agent's folder is gone: ${cwd}`;
      resolve({ exitCode: 127, error: code === "ENOENT" ? missing : message });
    });
  });
}
