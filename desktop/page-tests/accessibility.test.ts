import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { findChromium } from "@zova/shell";
import type { TestShell } from "@zova/shell/testing";
import type { AxeResults } from "axe-core";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { openTestPages } from "./test-pages.ts";

declare const axe: typeof import("axe-core");

const PIECES = [
  "palette",
  "shortcuts",
  "sidebar",
  "status",
  "onboarding",
  "no-agent",
  "unavailable",
  "settings",
  "banner",
];

describe.skipIf(!findChromium())("names, roles and contrast", () => {
  let shell: TestShell;
  let axeSource: string;

  beforeAll(async () => {
    axeSource = await readFile(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");
    shell = await openTestPages("testing/frame.html");
  });
  afterAll(() => shell?.close());

  test.each(
    PIECES.flatMap((piece) => [
      [piece, "dark"],
      [piece, "light"],
    ]),
  )("of the %s on the %s desk", async (piece, theme) => {
    const page = await shell.open({ page: `testing/frame.html?show=${piece}&${theme}` });
    await page.waitFor("#root > *");
    await page.evaluate(() => Promise.all(document.getAnimations().map((animation) => animation.finished)));
    await page.evaluate(axeSource);
    const { violations } = await page.evaluate(
      (): Promise<AxeResults> => axe.run({ runOnly: ["wcag2a", "wcag2aa", "wcag21aa", "wcag22aa"] }),
    );
    expect(violations.map(({ id, nodes }) => [id, ...nodes.map((node) => node.html)])).toEqual([]);
    await page.window.destroy();
  });
});
