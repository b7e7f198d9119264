import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import type { Driver } from "@zova/shell/testing";
import type { AxeResults } from "axe-core";

declare const axe: typeof import("axe-core");

const axeSource = readFileSync(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");

/** What a page at rest has against it in names, roles and contrast: each rule with the elements that break it. */
export async function accessibilityFaults(page: Driver): Promise<string[][]> {
  await page.evaluate(async () => {
    const ending = document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations !== Infinity);
    await Promise.all(ending.map((animation) => animation.finished));
  });
  await page.evaluate(axeSource);
  const { violations } = await page.evaluate(
    (): Promise<AxeResults> => axe.run({ runOnly: ["wcag2a", "wcag2aa", "wcag21aa", "wcag22aa"] }),
  );
  return violations.map(({ id, nodes }) => [id, ...nodes.map((node) => node.html)]);
}
