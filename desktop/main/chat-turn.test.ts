/*
 * Drives the built desktop in Chromium against a scripted model service and checks what a chat
 * shows and keeps. The temporary home, the service and the browser tap serve the whole block,
 * while `desktop`, `page` and `chat` are shared variables that `start` and `beginChat` set anew. A
 * test sets its script first, begins a chat, types into the focused field, and waits for texts on
 * the page before it compares the stored stream. Stopping and restarting the desktop works on the
 * same home, so the stream has to survive the process.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { agentTool } from "@zova/adapters/testing/agent-tool";
import { environmentFor } from "@zova/adapters/testing/environment-for";
import { type ModelService, startModelService } from "@zova/adapters/testing/model-service";
import { areBuilt, programs } from "@zova/client/testing/programs";
import type { Chat } from "@zova/contracts/chat/chat";
import type { StreamChunk } from "@zova/contracts/chat/stream-chunk";
import { findChromium } from "@zova/shell";
import { type Driver, tapChromium } from "@zova/shell/testing";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { killProcessesIn } from "./testing/processes-in.ts";

/** For a busy machine; a quick one waits for none of it. */
const PATIENCE_MS = 30_000;

// Without a Chromium, the built programs or the claude tool the whole block is skipped, not
// failed.
describe.runIf(findChromium() && areBuilt && agentTool("claude"))("a chat, as its users have it", () => {
  const home = mkdtempSync(join(tmpdir(), "zova-turn-"));
  const workspacePath = join(home, "project");
  let service: ModelService;
  let tap: Awaited<ReturnType<typeof tapChromium>>;
  let desktop: ChildProcess;
  let page: Driver;
  let chat: Chat;

  // Serves the first start and the restart in mid-turn: it replaces `desktop` and `page`, while
  // the tap's environment stays, so a new process works on the same data.
  async function start(): Promise<void> {
    desktop = spawn(process.execPath, [programs.desktop], { env: tap.env, stdio: "inherit" });
    page = await tap.window();
    await page.waitFor("window.zova");
    // The page can be there before the runner is. The assertion is repeated until it holds, so no
    // test sends a message to a desktop whose runner is still starting.
    const isLive = async () => expect(await page.evaluate("zova.getState()")).toMatchObject({ runnerLive: true });
    await vi.waitFor(isLive, PATIENCE_MS);
  }

  beforeAll(async () => {
    mkdirSync(workspacePath);
    writeFileSync(join(workspacePath, "README.md"), "# Shop\n");
    // Started before the tap because its port goes into the environment of the desktop. The script
    // is empty here; the tests bring their own.
    service = await startModelService([]);
    tap = await tapChromium(environmentFor("claude", service.port, home));
    await start();
  });
  afterAll(async () => {
    // Processes go before the folder, since one that still runs could write there during the
    // removal.
    killProcessesIn(home);
    await tap.close();
    await service.close();
    rmSync(home, { recursive: true, force: true, maxRetries: 10, retryDelay: 200 });
  });

  /** Leaves the focus where one types. */
  async function beginChat(): Promise<void> {
    // The argument becomes source text that the page evaluates, so JSON.stringify has to quote it;
    // a backslash or quote in the path would break the expression otherwise.
    chat = await page.evaluate<Chat>(`zova.createChat(${JSON.stringify({ workspacePath })})`);
    await page.waitFor('!document.querySelector(".onboarding")');
    // The chat was made through the bridge and not by a click, so it still has to be opened from
    // the list.
    await page.click(".chat-item", "New chat");
    await page.waitFor("#workspace-panel-chat textarea:focus");
  }
  // Types into whatever has the focus, so the chat's text field must hold it already.
  async function say(text: string): Promise<void> {
    await page.type(text);
    await page.press("Enter");
  }
  // Looks at rendered text, not at Markdown: the scripted "It is a **shop**." is awaited as "It is
  // a shop."
  const shows = (text: string) =>
    page.waitFor(`document.body.innerText.includes(${JSON.stringify(text)})`, PATIENCE_MS);
  const works = () => page.waitFor("#workspace-panel-chat .composer__escape", PATIENCE_MS);
  // Holds before a turn has begun, too. Wait for a text of the turn first, or this may pass too
  // early.
  const rests = () => page.waitFor('!document.querySelector("#workspace-panel-chat .composer__turn")', PATIENCE_MS);
  /** What the operator and the orchestrator said, as the chat keeps it. */
  async function said(): Promise<string[]> {
    const chunks = await page.evaluate<StreamChunk[]>(`zova.streams(${JSON.stringify({ taskId: chat.id })})`);
    const spoken = chunks.filter(({ kind }) => kind !== "activity");
    // A streamed text comes in pieces of any length.
    const lines = spoken.map(({ kind, content }) => (kind === "output" ? content : `\n${content}`)).join("");
    return lines.trim().split(/\n+/);
  }

  test("work, a follow-up, a word in between and a stop: each is there once, also when the page comes anew", async () => {
    // The steps are used up in order over four turns: three for the question, two for the walk,
    // one for the queued message and the last for "Go on". The two seconds before whoami leave
    // time to queue messages, and the sixty before the last text outlast every wait, so that the
    // stop comes first.
    service.setScript([
      { text: "I look first.", tool: "Read", input: { file_path: join(workspacePath, "README.md") } },
      { tool: "Read", input: { file_path: join(workspacePath, "missing.md") } },
      { text: "It is a **shop**." },
      { mcp: "zova/whoami", delayMs: 2000 },
      { text: "I turned left.", delayMs: 500 },
      { text: "All is tested." },
      { text: "Never said.", delayMs: 60_000 },
    ]);
    await beginChat();
    await say("What is this?");
    await shows("It is a shop.");
    await rests();
    // Only README.md was written, so the second read has to fail. The pattern spans lines because
    // each call has a row of its own.
    expect(await page.text(".chat-work")).toMatch(/README\.md\s+done[\s\S]*missing\.md\s+failed/);

    await say("Go for a walk");
    await works();
    await say("Then test it");
    await say("Turn left");
    // The last row is "Turn left". Sent now, it joins the running turn and overtakes "Then test
    // it", which was queued earlier; the stream below shows that order.
    await page.click(".composer-queue__row:last-child button", "Send now");
    await shows("All is tested.");
    await rests();

    await say("Go on");
    await works();
    await page.press("Escape");
    await shows("Last mission turn interrupted.");

    // Exact equality finds lost and doubled words alike. The stream keeps the Markdown and its own
    // wording for the stop, which differs from what the page shows.
    expect(await said()).toEqual([
      ...["[you] What is this?", "I look first.", "It is a **shop**."],
      ...["[you] Go for a walk", "[you] Turn left", "I turned left."],
      ...["[you] Then test it", "All is tested.", "[you] Go on", "✗ The turn was stopped."],
    ]);
    const messages = () =>
      page.evaluate<string[]>('[...document.querySelectorAll(".chat-message")].map((one) => one.innerText)');
    const shown = await messages();
    // The reload drops what the page held in memory, so the messages must come back from what is
    // stored. They arrive some time after the load, hence the poll.
    await page.evaluate("location.reload()");
    await expect.poll(messages, { timeout: PATIENCE_MS }).toEqual(shown);
  }, 90_000);

  test("a worker that asks for a command gets it, and its orchestrator tells the end", async () => {
    // Orchestrator and worker share this script: the dispatch, the status call and the last text
    // belong to the orchestrator, the command and the note to the worker.
    service.setScript([
      { mcp: "zova/dispatch", input: { brief: "GOAL: leave a note" } },
      { mcp: "zova/dispatch_status", input: { waitSeconds: 50 } },
      { shell: "git init notes" },
      { text: "The note lies there." },
      { text: "The crew is done." },
    ]);
    await beginChat();
    await say("Leave a note");
    await shows("Claude Code waits for your decision: Run a command: Bash");
    await page.click(".system-line button", "Review");
    await page.waitFor(".approval-evidence");
    expect(await page.text(".approval-evidence")).toBe("git init notes");
    // The key answers the approval without a click; afterwards the focus has to be back in the
    // text field.
    await page.press("a");
    await shows("The crew is done.");
    await page.waitFor("#workspace-panel-chat textarea:focus");
    await page.click(".chat-subagent", "leave a note");
    await shows("The note lies there.");
  }, 90_000);

  test("a desktop that ends in mid-turn costs no word, and doubles none", async () => {
    // The four seconds before "Good morning." keep the first turn open while the desktop is
    // stopped.
    service.setScript([{ mcp: "zova/whoami" }, { text: "Good morning.", delayMs: 4000 }, { text: "Good night." }]);
    await beginChat();
    await say("good morning");
    await expect.poll(() => service.requests.length, { timeout: PATIENCE_MS }).toBeGreaterThan(1);
    desktop.kill("SIGTERM");
    // The old process must be gone first, because a second desktop on the same data leaves again
    // when it finds one running.
    await once(desktop, "exit");

    await start();
    await shows("Good morning.");
    await rests();
    await page.waitFor("#workspace-panel-chat textarea:focus");
    expect(await said()).toEqual(["[you] good morning", "Good morning."]);
    await say("good night");
    await shows("Good night.");
    expect((await said()).slice(2)).toEqual(["[you] good night", "Good night."]);
  }, 90_000);
});
