/*
 * Opens each scene of the test pages in a real browser, on the dark and the light desk, and
 * expects no accessibility faults.
 */
import { findChromium } from "@zova/shell";
import type { TestShell } from "@zova/shell/testing";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { accessibilityFaults } from "./accessibility-faults.ts";
import { openTestPages } from "./test-pages.ts";

/**
 * The keys are page names under testing/, the values go into the show parameter: 15 scenes on two
 * desks make 30 tests.
 */
const SCENES = {
  frame: ["palette", "shortcuts", "sidebar", "status", "onboarding", "no-agent", "unavailable", "settings", "banner"],
  chat: ["conversation", "running", "empty", "blocked", "failed", "rows"],
};

describe.skipIf(!findChromium())("names, roles and contrast", () => {
  let shell: TestShell;
  beforeAll(async () => {
    shell = await openTestPages("testing/frame.html", "testing/chat.html");
  });
  // The shell is unset if opening the pages failed.
  afterAll(() => shell?.close());

  test.each(
    Object.entries(SCENES).flatMap(([page, scenes]) =>
      scenes.flatMap((scene) => [
        [page, scene, "dark"],
        [page, scene, "light"],
      ]),
    ),
  )("of the %s's %s on the %s desk", async (name, scene, theme) => {
    const page = await shell.open({ page: `testing/${name}.html?show=${scene}&${theme}` });
    // Waits for rendered content, since an empty root could pass without faults.
    await page.waitFor("#root > *");
    expect(await accessibilityFaults(page)).toEqual([]);
    await page.window.destroy();
  });
});
