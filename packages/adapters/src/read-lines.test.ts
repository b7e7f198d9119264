/*
 * Collects what `readLines` yields from streams of raw chunks and compares it with the expected
 * lines, once for exact line ends and once for a line over the length limit.
 */
import { Readable } from "node:stream";
import { expect, test } from "vitest";
import { readLines } from "./read-lines.ts";

async function linesOf(parts: Iterable<string | Buffer>): Promise<string[]> {
  const lines: string[] = [];
  for await (const line of readLines(Readable.from(parts, { objectMode: false }))) lines.push(line);
  return lines;
}

test("a line ends where a record ends, however it arrives", async () => {
  const text = Buffer.from("one\n\n{ü\u2028{}\u2029\r}\nlast");
  const expected = ["one", "", "{ü\u2028{}\u2029\r}", "last"];
  expect(await linesOf([text])).toEqual(expected);
  // One byte to a chunk splits "ü" and both separators in the middle, so decoding has to carry
  // over between chunks.
  expect(await linesOf([...text].map((byte) => Buffer.from([byte])))).toEqual(expected);
});

test("a gigabyte without an end is left out, and what follows isn't", async () => {
  const piece = Buffer.alloc(4 * 1024 * 1024, "a");
  function* flood() {
    // 256 pieces of 4 MiB make 1 GiB, against a limit of 32 MiB.
    for (let index = 0; index < 256; index++) yield piece;
    yield "\nnext\n";
  }
  expect(await linesOf(flood())).toEqual(["next"]);
});
