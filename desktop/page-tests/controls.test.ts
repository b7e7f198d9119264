/*
 * Drives the kit page with real key presses and checks where the focus goes and what is open. The
 * page is opened once and shared, so every test starts from what the one before it left behind and
 * has to close what it opened. The small helpers read the page afresh on each call, by the active
 * element's text or by the number of matches for a selector.
 */
import { findChromium } from "@zova/shell";
import type { Driver, TestShell } from "@zova/shell/testing";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { openTestPages } from "./test-pages.ts";

describe.skipIf(!findChromium())("the controls by keyboard", () => {
  let shell: TestShell;
  let page: Driver;

  beforeAll(async () => {
    shell = await openTestPages("testing/kit.html");
    page = await shell.open({ page: "testing/kit.html" });
    await page.waitFor(".kit");
  });
  afterAll(() => shell?.close());

  const focused = () => page.evaluate(() => document.activeElement?.textContent ?? "");
  const count = (selector: string) => page.evaluate((at: string) => document.querySelectorAll(at).length, selector);
  const focus = (selector: string) =>
    page.evaluate((at: string) => document.querySelector<HTMLElement>(at)?.focus(), selector);

  test("a dialog holds the focus, leaves Escape to the list inside, and gives the focus back", async () => {
    await page.click("button", "Dialog");
    expect(await focused()).toBe("Codex");
    await page.press("Enter");
    expect(await count('[role="listbox"]')).toBe(1);
    // The first Escape may close only the list; the dialog around it stays, and needs an Escape of
    // its own further down.
    await page.press("Escape");
    expect([await count('[role="listbox"]'), await count('[role="dialog"]')]).toEqual([0, 1]);
    // "Codex" is the first stop in the dialog, so going back from it must wrap to the last,
    // "Archive", and forward again to the first.
    await page.press("Shift+Tab");
    expect(await focused()).toBe("Archive");
    await page.press("Tab");
    expect(await focused()).toBe("Codex");
    await page.press("Escape");
    expect(await count('[role="dialog"]')).toBe(0);
    expect(await focused()).toBe("Dialog");
  });

  test("a menu goes around its items and returns to its button", async () => {
    await page.click("button", "Menu");
    expect(await focused()).toContain("Rename");
    await page.press("ArrowUp");
    expect(await focused()).toBe("Archive");
    await page.press("Escape");
    expect(await focused()).toBe("Menu");
  });

  test("a select finds by letters and passes over what is disabled", async () => {
    await focus('[aria-label="Vendor"]');
    await page.press("ArrowDown");
    await page.press("ArrowDown");
    await page.press("Enter");
    expect(await focused()).toBe("OpenCode");
    await page.press("ArrowDown");
    // Typed letters move to the matching option, and Tab takes it on leaving, without Enter.
    await page.type("cl");
    await page.press("Tab");
    expect(await page.text('[aria-label="Vendor"]')).toBe("Claude Code");
  });

  test("a tooltip shows for the keyboard, names its control, and goes with Escape", async () => {
    await focus("main button");
    // A key press just before makes the browser treat the scripted `focus()` below as keyboard
    // focus.
    await page.press("Tab");
    await page.evaluate(() =>
      [...document.querySelectorAll("button")].find((one) => one.textContent === "Hover me")?.focus(),
    );
    await page.waitFor('[role="tooltip"]');
    const described = () => page.evaluate(() => document.activeElement?.getAttribute("aria-describedby"));
    expect(await described()).toBe(await page.evaluate(() => document.querySelector('[role="tooltip"]')?.id));
    await page.press("Escape");
    // The reference has to go with the tooltip, or the control would point to an id that no longer
    // exists.
    expect([await count('[role="tooltip"]'), await described()]).toEqual([0, null]);
  });
});
