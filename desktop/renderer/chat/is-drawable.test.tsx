/*
 * Holds `isDrawable` to both sides of its limits, and checks that `ChatMarkdown` shows refused
 * text in a `pre` element. The last test checks how `markdownBlocks` gathers short paragraphs.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { ChatMarkdown } from "./chat-markdown.tsx";
import { isDrawable } from "./is-drawable.ts";
import { markdownBlocks } from "./markdown-blocks.ts";

// The address is 30,000 characters long, which the length limit still allows; it fails as one word
// of more than 2000 characters.
test.each<[string, string]>([
  ["quotes within quotes", `${">".repeat(4000)}a`],
  ["lists within lists", `${"- ".repeat(4000)}a`],
  ["emphasis within emphasis", `${"*a ".repeat(5000)}${"b* ".repeat(5000)}`],
  ["a wide table", `${"|a".repeat(3000)}\n${"|-".repeat(3000)}\n${"|a\n".repeat(3000)}`],
  ["an endless address", "www._".repeat(6000)],
  ["a book without a paragraph", "[a](".repeat(20_000)],
])("%s are shown as they stand", (_, text) => {
  expect(isDrawable(text)).toBe(false);
  expect(renderToStaticMarkup(<ChatMarkdown text={text} />)).toContain("<pre");
});

test.each<[string, string]>([
  ["a rule", `a\n${"-".repeat(200)}\nb`],
  ["a long list", "- **Name**: what it is about, and a `file_name.ts`\n".repeat(400)],
  ["a table", `|a|b|c|\n|-|-|-|\n${"|one|two|three|\n".repeat(500)}`],
  ["code", `Look:\n\`\`\`js\n${"const some_name = a || b; // ---\n".repeat(800)}\`\`\`\nDone.`],
])("%s is drawn", (_, text) => expect(isDrawable(text)).toBe(true));

test("short paragraphs go together, and nothing of them is lost", () => {
  // That makes 25,000 characters. A block closes once it holds 500, so about 50 blocks come out.
  const text = "yes\n\n".repeat(5000);
  const blocks = markdownBlocks(text);
  expect(blocks.length).toBeLessThan(60);
  expect(blocks.join("\n")).toBe(text);
});
