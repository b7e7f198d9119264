/*
 * Checks when the stream writer sends, when it makes an agent wait and how it stops after a
 * refusal. `start` gives it a store that notes each batch as its number and its chunks, joined by
 * bars, once the given `store` promise has resolved.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { ChunkRecord } from "./chunk-queue.ts";
import { createStreamWriter } from "./stream-writer.ts";

afterEach(() => void vi.useRealTimers());

function start(store: () => Promise<unknown> = async () => {}) {
  const batches: string[] = [];
  const onRefused = vi.fn();
  const writer = createStreamWriter({
    store: async (batch, chunks: ChunkRecord[]) => {
      await store();
      batches.push(`${batch}: ${chunks.map(({ content }) => content).join("|")}`);
    },
    clean: (text) => text,
    onRefused,
  });
  const say = (content: string) => writer.write({ kind: "output", content });
  return { batches, onRefused, writer, say };
}

test("the first words come at once, what follows in batches, the rest at the end", async () => {
  // The writer reckons its pauses from `performance.now()`, so that clock has to move together
  // with the timers.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  const { batches, writer, say } = start();
  say("one ");
  say("two ");
  await vi.advanceTimersByTimeAsync(1);
  expect(batches).toEqual(["1: one two "]);
  say("three ");
  await vi.advanceTimersByTimeAsync(150);
  say("four ");
  expect(batches).toHaveLength(1);
  // Batch 1 left within the first millisecond and the next is due 200 ms after it: not yet at 151
  // ms, but by 201 ms.
  await vi.advanceTimersByTimeAsync(50);
  expect(batches[1]).toBe("2: three four ");
  say("five/5");
  await writer.end();
  expect(batches[2]).toBe("3: five/5");
});

test("an agent that is far ahead of the brain waits, and loses nothing", async () => {
  let answer = () => {};
  const away = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const { batches, writer, say } = start(() => away);
  const line = `${"word ".repeat(200)}\n`;
  let lines = 0;
  let waits: Promise<void> | undefined;
  // The loop never yields, so no batch leaves the queue meanwhile. It ends when more than 1024 *
  // 1024 is queued and `write` answers a promise.
  while (!waits) {
    waits = say(line);
    lines += 1;
  }
  expect(lines * line.length).toBeLessThan(2 * 1024 * 1024);
  answer();
  await waits;
  await writer.end();
  const text = batches.map((batch) => batch.replace(/^\d+: /, "").replaceAll("|", "")).join("");
  expect(text).toBe(line.repeat(lines));
});

test("a refused stream ends the writing, once", async () => {
  const { onRefused, writer, say } = start(() => Promise.reject(new Error("This job has ended.")));
  say("one");
  await vi.waitFor(() => expect(onRefused).toHaveBeenCalled());
  expect(say("two")).toBeUndefined();
  await writer.end();
  // Had "two" been queued, the store would have rejected again and brought a second call.
  expect(onRefused).toHaveBeenCalledOnce();
});
