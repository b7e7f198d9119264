import { spawn } from "node:child_process";
import { rmSync } from "node:fs";
import { createServer, Socket } from "node:net";
import type { Readable, Writable } from "node:stream";

/**
 * Started in Chromium's place by a program under test: starts the real one, hands everything on between the two,
 * and lets a test put in commands of its own.
 */
const [socketPath = "", chromium = "", ...args] = process.argv.slice(2);

/** Commands of a test are numbered from here, so that their answers find back. */
const TEST_IDS = 1_000_000_000;

const child = spawn(chromium, args, { stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"] });
child.on("exit", (code) => process.exit(code ?? 1));

// A start without the pipe only hands an address to the running Chromium.
if (args.includes("--remote-debugging-pipe")) tap(child.stdio[3] as Writable, child.stdio[4] as Readable);

function tap(commands: Writable, answers: Readable): void {
  // Sockets, because a file stream's pending read would keep this process from ending.
  const program = new Socket({ fd: 4 });
  const tests = new Set<Socket>();
  const attached: string[] = [];
  const send = (to: Writable, text: string): void => void to.write(`${text}\0`);

  commands.on("error", () => {});
  program.on("error", () => {});
  const orders = new Socket({ fd: 3 }).on("close", () => commands.end());
  // Whole ones, or a test's command would land in the middle.
  eachMessage(orders, (text) => send(commands, text));

  eachMessage(answers, (text) => {
    const id = Number(/^\{"id":(\d+)/.exec(text)?.[1] ?? 0);
    if (id >= TEST_IDS) {
      const answer = text.replace(String(id), String(id - TEST_IDS));
      for (const test of tests) send(test, answer);
      return;
    }
    send(program, text);
    if (!text.startsWith('{"method":"Target.attachedToTarget"')) return;
    attached.push(text);
    for (const test of tests) send(test, text);
  });

  rmSync(socketPath, { force: true });
  createServer((test) => {
    tests.add(test);
    for (const text of attached) send(test, text);
    eachMessage(test, (text) => {
      const command = JSON.parse(text);
      send(commands, JSON.stringify({ ...command, id: command.id + TEST_IDS }));
    });
    test.on("error", () => {}).on("close", () => tests.delete(test));
  }).listen(socketPath);
}

function eachMessage(stream: Readable, receive: (text: string) => void): void {
  let rest = "";
  stream.setEncoding("utf8").on("data", (chunk: string) => {
    const texts = (rest + chunk).split("\0");
    rest = texts.pop() ?? "";
    texts.forEach(receive);
  });
}
