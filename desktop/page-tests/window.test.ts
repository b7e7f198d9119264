// biome-ignore-all lint/performance/useDomNodeTextContent: what a person sees is what counts here.
import { findChromium } from "@zova/shell";
import type { Driver, TestShell } from "@zova/shell/testing";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { accessibilityFaults } from "./accessibility-faults.ts";
import { openTestWindow } from "./test-pages.ts";

/** The scripted desktop behind the page. */
declare const fakeDesktop: {
  /**
   * Tests replace this object as a whole instead of changing it in place; the window finds the new
   * one at its next poll.
   */
  state: Record<string, unknown> & { chats: { id: string; title: string }[] };
  /**
   * Each call is kept with its arguments as a list, so `selectChat` with one object is stored as
   * `[{ chatId: "n1" }]`.
   */
  calls: { method: string; sent: unknown[] }[];
  /**
   * Replies by method name. `never[]` as the parameter type lets a test assign functions with any
   * parameters of their own.
   */
  answers: Record<string, (...sent: never[]) => unknown>;
  push(channel: string, value: unknown): void;
};

/** How often React has changed the page. */
declare const commits: number;

describe.skipIf(!findChromium())("the window", () => {
  let shell: TestShell;
  beforeAll(async () => {
    shell = await openTestWindow();
  });
  afterAll(() => shell?.close());

  // The theme is a bare word in the query, as in `index.html?scene=busy&dark`.
  const open = async (scene: string, theme = "dark"): Promise<Driver> => {
    const page = await shell.open({ page: `index.html?scene=${scene}&${theme}` });
    await page.waitFor(".status-bar");
    return page;
  };
  const draft = (page: Driver) =>
    page.evaluate(() => document.querySelector<HTMLTextAreaElement>("#workspace-panel-chat textarea")!.value);
  const count = (page: Driver, selector: string) =>
    page.evaluate((at: string) => document.querySelectorAll(at).length, selector);

  // The condition is source text that runs in the page. `JSON.stringify` turns the wanted text
  // into a proper literal, so quotes in it can't break the expression. `innerText` leaves out what
  // isn't displayed, so the text must really be on screen.
  const shows = (page: Driver, text: string) =>
    page.waitFor(`document.body.innerText.includes(${JSON.stringify(text)})`, 10_000);

  test("tells on a fresh machine how to get an agent, and steps aside", async () => {
    const page = await open("fresh");
    await shows(page, "No coding-agent CLIs found on this machine yet.");
    await shows(page, "npm i -g");
    await page.click("button", "Skip for now");
    expect(await count(page, '[role="dialog"]')).toBe(0);
    await shows(page, "Pick a chat or start a new one.");
  });

  test("starts a first chat at once, and keeps what is typed while another place is shown", async () => {
    const page = await open("first");
    await shows(page, "You're connected.");
    await page.press("Escape");
    await page.evaluate(() => {
      const time = new Date().toISOString();
      // Both answers must be in place before "New chat" is clicked: the first gives the folder,
      // and the second receives it as `workspacePath` and returns the finished chat.
      fakeDesktop.answers.pickFolder = () => "/home/ada/orbit";
      fakeDesktop.answers.createChat = ({ workspacePath }: { workspacePath: string }) => {
        return {
          id: "n1",
          taskId: "n1",
          title: "Untitled",
          status: "active",
          workspacePath,
          createdAt: time,
          updatedAt: time,
        };
      };
    });
    await page.click("button", "New chat");
    await page.click("textarea");
    await page.type("Find the bug");
    await page.click("button.icon-rail-button", "Crew");
    await shows(page, "Who leads your sessions");
    await page.click('[role="tab"]', "Mission chat");
    // The Crew panel took the place of the conversation in between, and the typed text must have
    // outlived that.
    expect(await draft(page)).toBe("Find the bug");
    // Other chats may have been selected earlier, so only the last call counts.
    const selected = () => fakeDesktop.calls.findLast(({ method }) => method === "selectChat")!.sent;
    expect(await page.evaluate(selected)).toEqual([{ chatId: "n1" }]);
  });

  test("waits at its door until the person has chosen how to go on", async () => {
    const page = await open("busy");
    await page.evaluate(() => {
      const gated = (satisfied: boolean) => {
        fakeDesktop.state = { ...fakeDesktop.state, githubGate: { required: true, satisfied } };
      };
      gated(false);
      // Continuing only changes the scripted state; the window has to notice the satisfied gate by
      // itself and let the person in.
      fakeDesktop.answers.continueWithoutSignIn = () => gated(true);
    });
    await shows(page, "Welcome to ZOVA");
    // Until then nothing of the window behind the door is drawn, not even the sidebar.
    expect(await count(page, ".sidebar")).toBe(0);
    expect(await accessibilityFaults(page)).toEqual([]);
    await page.click("button", "Continue without signing in");
    await shows(page, "Projects");
  });

  test("goes through an outage of the brain with draft, queue and open view", async () => {
    const page = await open("busy");
    await page.evaluate(() => {
      // A send that never settles keeps the first turn open, so "Start" is under way and "Then
      // test it" stays in the queue for the whole test.
      fakeDesktop.answers.sendMessage = () => new Promise(() => {});
    });
    await page.click("textarea");
    for (const text of ["Start", "Then test it"]) {
      await page.type(text);
      await page.press("Enter");
    }
    await page.type("Half a thou");
    await page.evaluate(() => {
      const { state } = fakeDesktop;
      // The good state is stored on `fakeDesktop` because a variable of this function would be
      // gone by the later `evaluate` that restores it.
      Object.assign(fakeDesktop, { online: state });
      // During the outage the desktop reports empty lists. Taking them at their word would clear
      // the sidebar and close the chat.
      const empty = { chats: [], tasks: [], dispatchJobs: [], approvals: [], questions: [], fleet: null };
      fakeDesktop.state = {
        ...state,
        ...empty,
        online: false,
        lastError: "connect ECONNREFUSED",
        archivedChats: undefined,
      };
    });
    await shows(page, "ZOVA's local service isn't responding (connect ECONNREFUSED)");
    // Typing simply goes on, without a new click: the same text field must still be there with its
    // focus, and "Half a thou" becomes "Half a thought".
    await page.type("ght");
    expect(await draft(page)).toBe("Half a thought");
    await shows(page, "Then test it");
    // The three chats known before the outage are still listed, though the state now holds none.
    expect(await count(page, ".chat-item")).toBe(3);
    await page.evaluate(() => {
      fakeDesktop.state = (fakeDesktop as unknown as { online: typeof fakeDesktop.state }).online;
    });
    await page.waitFor(() => !document.body.innerText.includes("isn't responding"));
    expect(await draft(page)).toBe("Half a thought");
    await shows(page, "Then test it");
  });

  test("renames and archives a chat", async () => {
    const page = await open("busy");
    await page.evaluate(() => {
      // The new title is written into the scripted state, so that later polls confirm it rather
      // than bring the old one back.
      fakeDesktop.answers.updateChat = ({ chatId, title }: { chatId: string; title: string }) => {
        const chats = fakeDesktop.state.chats.map((chat) => (chat.id === chatId ? { ...chat, title } : chat));
        fakeDesktop.state = { ...fakeDesktop.state, chats };
      };
      fakeDesktop.answers.archiveChat = ({ chatId }: { chatId: string }) => {
        const chats = fakeDesktop.state.chats.filter(({ id }) => id !== chatId);
        fakeDesktop.state = { ...fakeDesktop.state, chats };
      };
      const title = document.querySelector(".chat-header__title")!;
      // React listens at the root of the page, so an event that doesn't bubble would never reach
      // its handler.
      title.dispatchEvent(new MouseEvent("dblclick", { bubbles: true }));
    });
    // Selects the old title, so that typing replaces it instead of adding to it.
    await page.press("Control+a");
    await page.type("Kept drafts");
    await page.press("Enter");
    await page.waitFor(() => document.querySelector(".chat-row.active")!.textContent!.includes("Kept drafts"));

    const archive = ".chat-row.active .chat-delete";
    await page.evaluate((at: string) => document.querySelector<HTMLElement>(at)!.focus(), archive);
    // The first Enter asks for confirmation and the second gives it, so the focus must stay on the
    // button in between.
    await page.press("Enter");
    await page.press("Enter");
    await page.waitFor(() => !document.body.innerText.includes("Kept drafts"));
    await shows(page, "Release 0.4");
  });

  test("leads through the sessions by keyboard", async () => {
    const page = await open("busy");
    // An entry's text has several lines; the first one is enough to tell which entry has the
    // focus.
    const focused = () => page.evaluate(() => (document.activeElement as HTMLElement).innerText.split("\n")[0]);
    await page.evaluate(() => document.querySelector<HTMLElement>(".chat-item")!.focus());
    await page.press("ArrowDown");
    expect(await focused()).toBe("Drafts vanish on the settings page");
    // Folding hides the focused chat, so the focus has to move up to its project, "orbit";
    // otherwise it would be lost with the element.
    await page.press("[");
    expect([await focused(), await count(page, ".chat-item")]).toEqual(["orbit", 0]);
    await page.press("]");
    await page.waitFor(".chat-item");
    await page.press("?");
    await shows(page, "Previous visible session");
    await page.press("Escape");
    // The help has closed and given the focus back to where it was when "?" was pressed.
    expect(await focused()).toBe("orbit");
  });

  test("leads by the palette to a chat, a place and the other desk", async () => {
    const page = await open("many");
    // Opens the palette, types and takes the first hit at once, so the text must be specific
    // enough to put the wanted entry on top.
    const command = async (text: string) => {
      await page.press("Control+k");
      await page.waitFor(".command-palette");
      await page.type(text);
      await page.press("Enter");
    };
    await command("session 777");
    await page.waitFor(
      () => document.querySelector("#workspace-panel-chat h1, #workspace-panel-chat h2")!.textContent === "Session 777",
    );
    await command("open settings");
    await shows(page, "What ZOVA is connected to");
    await command("light desk");
    await page.waitFor('[data-desk-theme="light"]');

    // The chosen chat has to survive a reload: the window stores its id and starts from it,
    // instead of showing the first chat in the list.
    await page.evaluate(() => location.reload());
    await page.waitFor('document.title === "Session 777 — ZOVA"');
  });

  test("shows what a decision authorises, and takes it by keyboard", async () => {
    const page = await open("busy");
    await page.evaluate(() => {
      // The empty answer leaves the approval in the state, which is why p1 can be opened and
      // decided a second time below.
      fakeDesktop.answers.resolveApproval = () => ({});
      fakeDesktop.push("zova:open-approval", { approvalId: "p1" });
    });
    await shows(page, "npm publish --access public");
    await page.press("a");
    await page.waitFor(() => !document.querySelector('[role="dialog"]'));
    await page.evaluate(() => fakeDesktop.push("zova:open-approval", { approvalId: "p1" }));
    await shows(page, "npm publish --access public");
    await page.click('[role="dialog"] button', "Approve, always in this chat");
    await page.waitFor(() => !document.querySelector('[role="dialog"]'));
    const decisions = () =>
      fakeDesktop.calls.filter(({ method }) => method === "resolveApproval").map(({ sent }) => sent);
    const approved = { approvalId: "p1", status: "approved" };
    // One entry for each call, each a list of arguments. The key "a" approves just this once, so
    // its call carries no `grantDuration`; the button adds "always".
    expect(await page.evaluate(decisions)).toEqual([[approved], [{ ...approved, grantDuration: "always" }]]);
  });

  test.each(["dark", "light"])(
    "names and shows everything well on the %s desk",
    async (theme) => {
      const page = await open("busy", theme);
      await page.click(".chat-item", "Drafts vanish");
      // For each place, a text that appears only once it is drawn. Without waiting for it, the
      // check could still be looking at the place before.
      const places = {
        Mission: "Release 0.4",
        Control: "Which colour leads?",
        Crew: "Workers",
        Timeline: "Reported a blocker",
        Settings: "Privacy",
      };
      for (const [place, text] of Object.entries(places)) {
        await page.click("button.icon-rail-button", place);
        await shows(page, text);
        await page.evaluate(() => {
          // Closed folds hide their content, so they are opened to have it checked as well.
          for (const fold of document.querySelectorAll("details")) fold.open = true;
        });
        expect(await accessibilityFaults(page)).toEqual([]);
      }
      await page.click('[role="tab"]', "Codex");
      await shows(page, "Stop agent");
      expect(await accessibilityFaults(page)).toEqual([]);
      await page.evaluate(() => fakeDesktop.push("zova:open-approval", { approvalId: "p2" }));
      await shows(page, "Keep the tiles on disk");
      expect(await accessibilityFaults(page)).toEqual([]);
      // The second approval arrives while the first is still open and has to take its place.
      await page.evaluate(() => fakeDesktop.push("zova:open-approval", { approvalId: "p1" }));
      await shows(page, "npm publish --access public");
      expect(await accessibilityFaults(page)).toEqual([]);
    },
    60_000,
  );

  test("draws nothing for a poll that found nothing new, with a thousand chats", async () => {
    const page = await open("many");
    await page.waitFor(".project-more");
    await page.evaluate(() => document.querySelector<HTMLElement>(".project-more")!.click());
    await page.waitFor(() => document.querySelectorAll(".chat-item").length === 1000);
    // The measuring runs in one go inside the page, where both `calls` and `commits` can be read
    // without a round trip for each look.
    const draws = await page.evaluate(async () => {
      const polls = () => fakeDesktop.calls.filter(({ method }) => method === "getState").length;
      const pass = async (count: number) => {
        // Waits for `count` further polls: with 7 made so far and a count of 2 it goes on until
        // there are 9, looking every 50 ms.
        for (const end = polls() + count; polls() < end; ) await new Promise((resolve) => setTimeout(resolve, 50));
      };
      await pass(2); // The window has come to rest.
      // The difference over two full polls must be 0. Drawing even one of the thousand rows again
      // would raise it.
      const before = commits;
      await pass(2);
      return commits - before;
    });
    expect(draws).toBe(0);
  });
});
