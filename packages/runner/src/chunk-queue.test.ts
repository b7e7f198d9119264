/*
 * Drives the chunk queue by hand, taking batches at chosen moments, and compares what comes out.
 * The table runs through carry with the real redact, while the two tests of size use a cleaner
 * that changes nothing, so that texts and lengths can be compared exactly.
 */
import { redact } from "@zova/core/redact";
import { expect, test } from "vitest";
import { type ChunkRecord, createChunkQueue } from "./chunk-queue.ts";

/** Each text is a delta; "|" stands for a moment at which the brain takes what there is. */
function carry(...steps: (string | ChunkRecord)[]): string[] {
  const queue = createChunkQueue(redact);
  const chunks: ChunkRecord[] = [];
  for (const step of steps) {
    if (step === "|") chunks.push(...queue.takeBatch(false));
    else queue.add(typeof step === "string" ? { kind: "output", content: step } : step);
  }
  // One take may leave chunks behind, as a batch is limited, so this goes on until nothing is
  // left.
  while (!queue.isEmpty()) chunks.push(...queue.takeBatch(true));
  return chunks.map(({ kind, content }) => `${kind === "output" ? "" : `${kind}: `}${content}`);
}

const message = (content: string): ChunkRecord => ({ kind: "output.message", content });
const tool: ChunkRecord = { kind: "activity", content: "Bash started" };
/**
 * Its case cuts it after 9 characters: the first take lets out "the key " and holds the rest back,
 * so clean sees the key only when it is whole.
 */
const key = `ghp_${"a1".repeat(18)}`;

// In the last case the first take holds back "src/a-1"; the second finds it unchanged and lets it
// go.
test.each<[string, (string | ChunkRecord)[], string[]]>([
  ["deltas are joined", [message("Hel"), "lo ", "there"], ["output.message: Hello there"]],
  ["no chunk is blank", ["one", "|", " ", "|", "\n", "|", "two"], ["one", " \ntwo"]],
  [
    "a tool call between them loses no space",
    ["one", "|", " ", tool, "two"],
    ["one", "activity: Bash started", " two"],
  ],
  ["a message begins a chunk", ["one", message("two")], ["one", "output.message: two"]],
  [
    "a key isn't cut in two",
    [`the key ${key.slice(0, 9)}`, "|", key.slice(9), "|", " ok"],
    ["the key ", "[redacted] ok"],
  ],
  ["a word doesn't wait for ever", ["see src/a-1", "|", "|", ", fine"], ["see ", "src/a-1", ", fine"]],
])("%s", (_, steps, chunks) => expect(carry(...steps)).toEqual(chunks));

test("nothing of a long text is lost, and no batch is huge", () => {
  const queue = createChunkQueue((text) => text);
  const texts = Array.from({ length: 5000 }, (_, line) => `${line} ${"x".repeat(200)}\n`);
  let taken = "";
  for (const content of texts) queue.add({ kind: "output", content });
  while (!queue.isEmpty()) {
    const batch = queue
      .takeBatch(true)
      .map(({ content }) => content)
      .join("");
    // A batch ends once it reaches 256 * 1024 characters, so it can exceed that by one chunk, here
    // little more than 32 * 1024.
    expect(batch.length).toBeLessThan(320 * 1024);
    taken += batch;
  }
  expect(taken).toBe(texts.join(""));
  expect(queue.length()).toBe(0);
});

test("what tools gave back counts too", () => {
  const queue = createChunkQueue((text) => text);
  const result = "x".repeat(8192);
  for (let index = 0; index < 150; index++) queue.add({ ...tool, detail: { result } });
  expect(queue.length()).toBeGreaterThan(150 * result.length);
  // Each record counts 8192 + 12 characters, so the batch is full at the 32nd, long before the
  // limit of 200 records.
  expect(queue.takeBatch(true).length).toBeLessThan(40);
});
