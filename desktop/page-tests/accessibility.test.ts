import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { findChromium } from "@zova/shell";
import type { TestShell } from "@zova/shell/testing";
import type { AxeResults } from "axe-core";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { openTestPages } from "./test-pages.ts";

declare const axe: typeof import("axe-core");

const SCENES = {
  frame: ["palette", "shortcuts", "sidebar", "status", "onboarding", "no-agent", "unavailable", "settings", "banner"],
  chat: ["conversation", "running", "empty", "blocked", "failed", "rows"],
};

describe.skipIf(!findChromium())("names, roles and contrast", () => {
  let shell: TestShell;
  let axeSource: string;

  beforeAll(async () => {
    axeSource = await readFile(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");
    shell = await openTestPages("testing/frame.html", "testing/chat.html");
  });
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
    await page.waitFor("#root > *");
    await page.evaluate(async () => {
      const ending = document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations !== Infinity);
      await Promise.all(ending.map((animation) => animation.finished));
    });
    await page.evaluate(axeSource);
    const { violations } = await page.evaluate(
      (): Promise<AxeResults> => axe.run({ runOnly: ["wcag2a", "wcag2aa", "wcag21aa", "wcag22aa"] }),
    );
    expect(violations.map(({ id, nodes }) => [id, ...nodes.map((node) => node.html)])).toEqual([]);
    await page.window.destroy();
  });
});
