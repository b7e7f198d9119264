/*
 * Compares sha256HexUtf8 with node:crypto for 0 to 130 bytes, which crosses the steps to another
 * block at 56 and 120 bytes.
 */
import { createHash } from "node:crypto";
import { expect, test } from "vitest";
import { sha256HexUtf8 } from "./sha256.ts";

test("digests agree with the platform's at every padding length and in every script", () => {
  // Both sides encode a lone surrogate as U+FFFD.
  const texts = ["é漢\u{1f600}", "lone \ud800 surrogate", "x".repeat(100_000)];
  for (let length = 0; length <= 130; length++) texts.push("a".repeat(length));
  for (const text of texts) expect(sha256HexUtf8(text)).toBe(createHash("sha256").update(text, "utf8").digest("hex"));
});
