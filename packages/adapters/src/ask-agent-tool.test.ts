import { startTimeOf } from "@zova/core/process-family";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { askAgentTool } from "./ask-agent-tool.ts";

beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] }));
afterEach(() => void vi.useRealTimers());

// A small program that starts the real one, which holds the output open.
const args = ["-c", "sleep 600 & echo $!; wait"];
const env = { PATH: process.env.PATH ?? "" };

test("a tool that gives no answer is ended with all that it started", async () => {
  let pid = 0;
  const answer = askAgentTool({ file: "sh", args, env }, (line) => {
    pid = Number(line);
    return undefined;
  });
  await vi.waitUntil(() => pid > 0, 10_000);
  vi.advanceTimersByTime(15_000);
  expect(await answer).toBeUndefined();
  expect(startTimeOf(pid)).toBeUndefined();
});
