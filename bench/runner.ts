/*
 * Runs the brain and a runner as real processes, with a scripted tool in the place of the agent,
 * and measures a turn's way from the operator's request to the tool and back as stream chunks. The
 * order of the setup matters: the brain's lockfile gives the address and tokens that the operator
 * and the runner need. Short single turns then give the delays, and a flood of parallel turns
 * gives throughput, memory and read times. The tool's own text carries the evidence: time stamps
 * in the first case, numbered lines in the second.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { runnerEnvironment, writeRunnerSecretsFile } from "@zova/adapters/runner-env";
import { makeDataDir } from "@zova/backend/testing/test-brain";
import { readLockfile, ZovaApiClient } from "@zova/client";
import { programs } from "@zova/client/testing/programs";
import { type Measure, median, millisecondsOf } from "./measure.ts";

const AGENTS = 12;
const LINES = 30_000;

/** Stands for Claude Code: says when it began, prints as many lines as its prompt wants, and says when it was done. */
const TOOL = `#!${process.execPath}
const began = Date.now();
const lines = require("node:readline").createInterface({ input: process.stdin });
const tell = (record) => process.stdout.write(JSON.stringify(record) + "\\n");
const say = (text) => tell({ type: "stream_event", event: { type: "content_block_delta", delta: { type: "text_delta", text } } });
lines.once("line", async (line) => {
  const count = Number(/\\d+/.exec(JSON.parse(line).message.content)?.[0] ?? 0);
  for (let number = 0; number < count; number += 1)
    if (!say(number + " is a line of an agent that has a lot to say today\\n")) await new Promise((go) => process.stdout.once("drain", go));
  if (count === 0) {
    say("began " + began + "\\n");
    await new Promise((go) => setTimeout(go, 500));
    say("said " + Date.now() + "\\n");
  }
  tell({ type: "result", subtype: "success", is_error: false, result: "" });
});
`;

export async function measure(): Promise<Measure[]> {
  const bin = mkdtempSync(join(tmpdir(), "zova-bench-"));
  // The script needs its executable bit, because it is spawned directly by its first line. Its
  // directory goes to the front of the runner's PATH below, so a lookup of this name finds it
  // before an installed one.
  writeFileSync(join(bin, "claude"), TOOL, { mode: 0o755 });
  const dataDir = await makeDataDir();
  const brain = start(programs.brain, { ...process.env, ZOVA_DATA_DIR: dataDir });
  const { operator, apiBase, agentToken } = await ready(dataDir, brain);
  // Both sides get the same token: the brain here through the operator, the runner through its
  // secrets file.
  const leaseToken = randomBytes(32).toString("hex");
  await operator.authorizeRunnerLease({ host: "bench", lease: leaseToken });
  const runner = start(
    programs.runner,
    runnerEnvironment({
      apiBase,
      host: "bench",
      dataDir,
      secretsFile: writeRunnerSecretsFile(dataDir, { agentToken, leaseToken }),
      fullAuto: false,
      warmSessionPool: false,
      parentEnv: { ...process.env, PATH: `${bin}:${process.env.PATH}` },
    }),
  );
  try {
    return [...(await addToTurn(operator, dataDir, join(bin, "claude"))), ...(await flood(operator, dataDir, runner))];
  } finally {
    // The runner stops before the brain it talks to. Waiting for both exits keeps them from using
    // the directories that are deleted next.
    for (const program of [runner, brain]) {
      program.kill();
      await once(program, "exit");
    }
    for (const directory of [dataDir, bin]) rmSync(directory, { recursive: true });
  }
}

function start(entry: string, env: NodeJS.ProcessEnv): ChildProcess {
  return spawn(process.execPath, [entry], { env, stdio: "ignore" });
}

async function ready(dataDir: string, { pid }: ChildProcess) {
  for (;;) {
    const lock = readLockfile(dataDir);
    // Comparing the pid makes sure that the lockfile was written by the brain just started.
    if (lock?.pid === pid) {
      const apiBase = `http://127.0.0.1:${lock?.port}`;
      return { apiBase, agentToken: lock?.agentToken ?? "", operator: new ZovaApiClient(apiBase, fetch, lock?.token) };
    }
    await sleep(5);
  }
}

/**
 * Opens a new chat for the turn, so turns share a workspace but no conversation. The id of the
 * queued job is what callers pass as runId to read the stream.
 */
async function startTurn(operator: ZovaApiClient, workspacePath: string, brief: string): Promise<string> {
  const { id: chatId } = await operator.createChat({ workspacePath });
  const turn = { vendor: "claude-code", capabilityMode: "orchestrator", chatId, brief } as const;
  return (await operator.enqueueDispatch(turn)).id;
}

async function addToTurn(operator: ZovaApiClient, workspacePath: string, tool: string): Promise<Measure[]> {
  const starts: number[] = [];
  const startsByHand: number[] = [];
  const words: number[] = [];
  for (let round = 0; round < 7; round += 1) {
    startsByHand.push(await startByHand(tool));
    const sentAt = Date.now();
    // This brief has no digits, so the tool reads a count of 0 and answers with its two time
    // stamps instead of lines.
    const runId = await startTurn(operator, workspacePath, "Say when.");
    for (let afterSeq = 0, isDone = false; !isDone; ) {
      const chunks = await operator.listStreamChunks({ runId, afterSeq, waitMs: 10_000 });
      const text = chunks.map(({ content }) => content).join("");
      const [, began] = /began (\d+)/.exec(text) ?? [];
      const [, said] = /said (\d+)/.exec(text) ?? [];
      if (began) starts.push(Number(began) - sentAt);
      // The tool stamped this word as it wrote it, and both processes read the same machine's
      // clock. A word said at 5000 and read at 5040 took 40 ms.
      if (said) words.push(Date.now() - Number(said));
      isDone = said !== undefined;
      // The next request asks for what follows the last chunk seen. An empty answer leaves the
      // position where it was.
      afterSeq = chunks.at(-1)?.seq ?? afterSeq;
    }
  }
  // The tool's own start is taken off: if a turn needs 180 ms until the tool begins and a start by
  // hand needs 40, the report says 140.
  return [
    {
      name: "From the message to the agent's start, beyond the tool's own",
      value: median(starts) - median(startsByHand),
      unit: "ms",
      most: 300,
    },
    { name: "From the agent's last word to the reader", value: median(words), unit: "ms", most: 300 },
  ];
}

async function startByHand(tool: string): Promise<number> {
  const sentAt = Date.now();
  const child = spawn(tool, { stdio: ["pipe", "pipe", "ignore"] });
  child.stdin.end(`${JSON.stringify({ message: { content: "Say when." } })}\n`);
  const [first] = await once(child.stdout, "data");
  const began = Number(/began (\d+)/.exec(String(first))?.[1]);
  // The first stamp is enough here, so the child need not live through its pause of half a second.
  child.kill();
  return began - sentAt;
}

/** Agents that print as fast as they can, while the desktop asks for its jobs. */
async function flood(operator: ZovaApiClient, workspacePath: string, runner: ChildProcess): Promise<Measure[]> {
  // The same load runs twice. The first peak is the baseline for the second, so memory that grows
  // with the output already handled shows up as a ratio.
  const first = await printLines(operator, workspacePath, runner);
  const second = await printLines(operator, workspacePath, runner);
  return [
    { name: `Until all ${second.megabytes} MB of ${AGENTS} fast agents are stored`, value: second.seconds, unit: "s" },
    {
      name: "The runner's memory meanwhile",
      value: second.peakMegabytes,
      unit: "MB",
      baseline: { name: "the first time", value: first.peakMegabytes },
      most: 1.6,
    },
    { name: "The desktop's jobs meanwhile", value: second.readMs, unit: "ms", most: 300 },
  ];
}

async function printLines(operator: ZovaApiClient, workspacePath: string, runner: ChildProcess) {
  const reads: number[] = [];
  let peak = 0;
  const start = performance.now();
  const briefs = Array<string>(AGENTS).fill(`Print ${LINES} lines.`);
  const runs = await Promise.all(briefs.map((brief) => startTurn(operator, workspacePath, brief)));
  // The turns have been queued before the first poll, so an empty list of active jobs means that
  // they are over, not that they have yet to begin. The memory peak is the highest of these
  // samples, about 50 ms apart.
  for (let isBusy = true; isBusy; await sleep(50)) {
    const readMs = await millisecondsOf(async () => {
      isBusy = (await operator.listDispatchJobs({ activeOnly: true })).length > 0;
    });
    reads.push(readMs);
    peak = Math.max(peak, residentMegabytes(runner));
  }
  // Taken before the streams are read back, so checking them does not count as storing time.
  const seconds = (performance.now() - start) / 1000;
  const lengths = await Promise.all(runs.map((runId) => requireLines(operator, runId)));
  // A run is 30,000 lines of 51 characters plus their numbers, together 1,668,890. Twelve runs
  // make 20,026,680, which rounds to 20 MB; the text is ASCII, so characters are bytes.
  const megabytes = Math.round(lengths.reduce((sum, length) => sum + length, 0) / 1e6);
  return { seconds, megabytes, peakMegabytes: peak, readMs: median(reads) };
}

/** Answers the length of the run's text. */
async function requireLines(operator: ZovaApiClient, runId: string): Promise<number> {
  let text = "";
  for (let afterSeq = 0, isLast = false; !isLast; ) {
    const chunks = await operator.listStreamChunks({ runId, afterSeq });
    text += chunks.map(({ content }) => content).join("");
    afterSeq = chunks.at(-1)?.seq ?? afterSeq;
    // The run is over when this is called, so an empty answer marks the end of the stream.
    isLast = chunks.length === 0;
  }
  // Without trimEnd the last line break would leave an empty line, which parses to NaN.
  const numbers = text
    .trimEnd()
    .split("\n")
    .map((line) => Number.parseInt(line, 10));
  if (numbers.length !== LINES || numbers.some((number, index) => number !== index)) {
    throw new Error(`An agent printed ${LINES} lines, and its stream has ${numbers.length}, or not in order.`);
  }
  return text.length;
}

/**
 * Reads the process's own resident memory, without its children. The process must still be
 * running, as its directory in /proc goes away with it.
 */
function residentMegabytes({ pid }: ChildProcess): number {
  const kilobytes = /VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, "utf8"))?.[1];
  return Number(kilobytes) / 1024;
}
