// biome-ignore-all lint/performance/useDomNodeTextContent: what a person sees is what counts here.
import { findChromium } from "@zova/shell";
import type { Driver, TestShell } from "@zova/shell/testing";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { openTestPages } from "./test-pages.ts";

/** The scripted desktop behind the page. */
declare const fakeDesktop: { push(channel: string, value: object): void };
/**
 * The functions given to `evaluate` run in the page, so these two globals exist there and not in
 * the test process; the declarations only give them types.
 */
declare const stage: {
  records: unknown[];
  sent: string[];
  steered: string[];
  record(said: [string, string][], runId: string, firstSeq: number): unknown[];
  running(running: boolean): void;
  answerSend(accepted: boolean): void;
};

// The suite needs a real browser and is skipped where no Chromium is found.
describe.skipIf(!findChromium())("the conversation", () => {
  let shell: TestShell;
  beforeAll(async () => {
    shell = await openTestPages("testing/chat.html");
  });
  // If opening the shell failed there is nothing to close, hence the `?.`; without it a second
  // error would be added to the real one.
  afterAll(() => shell?.close());

  // Every call opens a page of its own, with the scene named in the query, so what one test does
  // to `stage` or the log doesn't reach the next.
  const open = async (scene: string): Promise<Driver> => {
    const page = await shell.open({ page: `testing/chat.html?show=${scene}` });
    await page.waitFor(".chat-view");
    return page;
  };
  const log = (page: Driver) => page.text(".chat-log");
  // The text goes in as an argument because the function runs in the page, where this test's
  // variables are out of reach. Mode "delta" marks it as a piece of a running answer.
  const say = (page: Driver, text: string) =>
    page.evaluate((text: string) => fakeDesktop.push("zova:assistant", { chatId: "c1", text, mode: "delta" }), text);

  test("tells a turn once: the message, the work with its failure, the answer", async () => {
    const page = await open("conversation");
    await page.waitFor(() => document.querySelector(".chat-log")!.textContent!.includes("The release stopped twice"));
    // The `s` flag lets `.*` run across line breaks, so one pattern checks that all parts are
    // there and in this order: message, counts, failure, denial.
    expect(await log(page)).toMatch(
      /Good\. Now release it\..*1 failed · 1 denied.*E401.*publishing needs an approval/s,
    );
    expect(await page.evaluate(() => document.querySelectorAll(".chat-log a, .chat-log img").length)).toBe(0);

    // Folding the single card takes away only its own output, E401; folding the whole work section
    // then takes the denied step with it.
    await page.click(".tool-card__head", "Ran a shell command");
    expect(await log(page)).not.toContain("E401");
    await page.click(".chat-work__toggle", "Worked for 21s");
    expect(await log(page)).not.toContain("publishing needs an approval");
  });

  test("queues and steers while a turn runs, then sends the next by itself", async () => {
    const page = await open("empty");
    await page.click("button", "Fix the failing tests");
    await page.press("Enter");
    // The first message is still unanswered, so these three wait in the queue as rows 1 to 3.
    for (const text of ["first", "second", "third"]) {
      await page.type(text);
      await page.press("Enter");
    }
    await page.click(".composer-queue__row:nth-child(2) button", "Send now");
    await page.waitFor(() => document.querySelectorAll(".composer-queue__row").length === 2);
    // Steering hands "second" to the running turn and is no new send: one message sent, one
    // steered, two rows left.
    expect(await page.evaluate(() => [stage.sent.length, ...stage.steered])).toEqual([1, "second"]);

    await say(page, "All green");
    await page.evaluate(() => {
      const turn: [string, string][] = [
        ["user.message", "[you] Fix the failing tests and explain what broke"],
        ["output.message", "All green"],
      ];
      // The same answer now reaches the page twice, once as the live text above and once as a
      // record of the finished turn.
      stage.records.push(...stage.record(turn, "root", 1));
      // Accepting the first send ends the turn, and the queue must send "first" without any key
      // being pressed.
      stage.answerSend(true);
    });
    await page.waitFor(() => stage.sent.length === 2);
    expect(await page.text(".composer-queue")).toMatch(/^Queued: third/);
    await page.waitFor(() => document.querySelectorAll(".chat-message--user").length === 2);
    // With the `g` flag every occurrence is returned, so an answer drawn from both the live text
    // and the record would give "All green" twice and fail here.
    expect((await log(page)).match(/All green|first/g)).toEqual(["All green", "first"]);

    // Now "first" is refused. The queue has to hold "third" back, so the count stays at 2 until
    // Retry makes it 3.
    await page.evaluate(() => stage.answerSend(false));
    await page.waitFor(() => document.querySelector(".composer-queue")!.textContent!.includes("did not accept"));
    expect(await page.evaluate(() => stage.sent.length)).toBe(2);
    await page.click("button", "Retry");
    await page.waitFor(() => stage.sent.length === 3);
  });

  test("shows a turn that a restart interrupted, from the stream", async () => {
    const page = await open("empty");
    await page.evaluate(() => {
      const turn: [string, string][] = [
        ["user.message", "[you] Go on"],
        ["activity", "Bash started"],
        ["output.message", "Half way"],
      ];
      // Nothing was typed in this page: message, work and half an answer all come from the
      // records, and `running` alone says that the turn goes on.
      stage.records.push(...stage.record(turn, "root", 1));
      stage.running(true);
    });
    await page.waitFor(() => document.querySelector(".chat-log")!.textContent!.includes("Half way"));
    expect(await log(page)).toMatch(/Go on.*Ran a shell command.*running.*ZOVA\n+Half way/s);
  });

  test("is renamed by keyboard, unless Escape ends it", async () => {
    const page = await open("empty");
    const rename = async (text: string, end: string) => {
      await page.evaluate(() => document.querySelector("textarea")!.focus());
      await page.press("F2");
      await page.waitFor('[aria-label="Rename chat"]');
      await page.type(text);
      await page.press(end);
      return page.text(".chat-header__title");
    };
    // Escape has to be tried first, since both calls rename the same chat and Enter changes its
    // title for good.
    expect(await rename("Drafts", "Escape")).toBe("Settings lose their draft");
    expect(await rename("Drafts", "Enter")).toBe("Drafts");
  });

  test("keeps up with 10,000 records, and with what is said at their end", async () => {
    const page = await open("long");
    // The lag line must be seen first. Waiting only for its absence could succeed before the
    // records have begun to load.
    await page.waitFor(() => document.querySelector(".chat-log__lag") !== null);
    await page.waitFor(() => document.querySelector(".chat-log__lag") === null, 20_000);
    const rows = () => page.evaluate(() => document.querySelectorAll(".chat-log__row").length);
    // Pixels between the visible part and the end of the log: 9000 high, scrolled to 8400, with
    // 600 visible gives 0. It is rounded because `scrollTop` can be a fraction.
    const fromEnd = () =>
      page.evaluate(() => {
        const log = document.querySelector(".chat-log")!;
        return Math.round(log.scrollHeight - log.scrollTop - log.clientHeight);
      });
    // Of 10,000 records only a few rows may be in the document at a time.
    expect(await rows()).toBeLessThan(40);
    await expect.poll(fromEnd).toBeLessThan(2);

    await page.evaluate(() => stage.running(true));
    await say(page, "One line.\n\n".repeat(40));
    await page.waitFor(() => document.querySelector(".chat-log")!.textContent!.includes("One line."));
    await expect.poll(fromEnd).toBeLessThan(2);

    // Once the reader has scrolled away, new text must not move the log; only the button for the
    // latest brings it back to the end.
    await page.evaluate(() => document.querySelector(".chat-log")!.scrollBy(0, -5000));
    await page.waitFor(".chat-log__latest");
    const place = () => page.evaluate(() => document.querySelector(".chat-log")!.scrollTop);
    const before = await place();
    await say(page, "The end.");
    expect(await place()).toBe(before);
    await page.click(".chat-log__latest");
    await expect.poll(() => log(page)).toMatch(/The end\.$/);
    await expect.poll(fromEnd).toBeLessThan(2);
  });

  test("is listed with what it needs, and archived with a second click", async () => {
    const page = await shell.open({ page: "testing/chat.html?show=rows" });
    await page.waitFor(".chat-row");
    // `textContent` joins neighbouring elements without a space, which is why the patterns read
    // "Needs you2 gatesmerge".
    const rows = await page.evaluate(() =>
      [...document.querySelectorAll<HTMLElement>(".session-card-line")].map((line) => line.textContent),
    );
    expect(rows).toEqual([
      expect.stringMatching(/^▲Needs you2 gatesmerge · 12m/),
      expect.stringMatching(/^●Workingcalm-otter/),
      expect.stringMatching(/^○Running from your terminal/),
      expect.stringMatching(/orbit-2$/),
    ]);
    // The first click only changes the button into one labelled "Confirm archive"; the second one
    // archives, and four rows become three.
    await page.click('[aria-label="Archive chat"]');
    await page.click('[aria-label="Confirm archive"]');
    await page.waitFor(() => document.querySelectorAll(".chat-row").length === 3);
  });
});
