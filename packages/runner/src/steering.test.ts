/*
 * Tests steering with a scripted agent and a list of intents in memory. `start` begins `runToEnd`
 * at once, which calls `run` before its first wait, so `runs[0]` exists when `start` returns. From
 * there `ask` adds an intent and has it taken, while a run ends when the test calls its `end` or
 * steering interrupts it.
 */
import type { AgentOutcome } from "@zova/adapters/agent-session";
import type { AgentControlIntent, AgentControlRequest } from "@zova/contracts/control/agent-control";
import { expect, test, vi } from "vitest";
import { createSteering, type StartRun } from "./steering.ts";

/** An agent that gets each message or, when it is deaf, gets it too late. */
function start({ deaf = false } = {}) {
  const runs: { followUp: string | undefined; heard: string[]; end(status?: AgentOutcome["status"]): void }[] = [];
  const intents: AgentControlIntent[] = [];
  const acks: string[] = [];
  const stopping = new AbortController();
  const run: StartRun = (followUp) => {
    const heard: string[] = [];
    let end: (outcome: AgentOutcome) => void = () => {};
    const ended = new Promise<AgentOutcome>((resolve) => {
      end = resolve;
    });
    const finish = (status: AgentOutcome["status"] = "done") => end({ status, exitCode: 0, text: status });
    runs.push({ followUp: followUp?.message, heard, end: finish });
    return {
      pid: 1,
      ended,
      // `push` answers the new length, so a hearing agent answers true. A deaf one answers false
      // and records nothing, which makes steering keep the text.
      send: async (text) => !deaf && heard.push(text) > 0,
      interrupt: () => finish("interrupted"),
    };
  };
  const steering = createSteering({
    // Gives the whole list each time, old intents included, so steering has to skip those it has
    // seen.
    readIntents: async () => intents,
    acknowledge: async ({ id }, { state }) => acks.push(`${id} ${state}`),
    stopped: stopping.signal,
  });
  const ask = async (payload: AgentControlRequest) => {
    intents.push({ id: `${intents.length + 1}`, payload } as AgentControlIntent);
    await steering.takeIntents();
  };
  return { runs, acks, stopping, steering, ask, outcome: steering.runToEnd(run) };
}

test("a working agent hears a message once", async () => {
  const { runs, acks, steering, ask, outcome } = start();
  await ask({ verb: "message", text: "use tabs" });
  await steering.takeIntents();
  expect(runs[0]?.heard).toEqual(["use tabs"]);
  runs[0]?.end();
  expect(await outcome).toMatchObject({ status: "done" });
  expect([runs.length, acks]).toEqual([1, ["1 applied"]]);
});

test("a message that comes too late begins another run", async () => {
  const { runs, acks, ask, outcome } = start({ deaf: true });
  await ask({ verb: "message", text: "one more thing" });
  // The message is held but not acknowledged: that happens after the first run has ended, just
  // before the next begins.
  expect(acks).toEqual([]);
  runs[0]?.end();
  await vi.waitFor(() => expect(runs[1]?.followUp).toBe("one more thing"));
  expect(acks).toEqual(["1 applied"]);
  runs[1]?.end();
  expect(await outcome).toMatchObject({ status: "done" });
});

test("a paused agent goes on when it may, and ends when the job is stopped", async () => {
  const { runs, stopping, ask, outcome } = start();
  await ask({ verb: "pause" });
  await ask({ verb: "resume" });
  // No message was held during the pause, so the new run gets the fixed text to go on.
  await vi.waitFor(() => expect(runs[1]?.followUp).toMatch(/^Go on/));
  await ask({ verb: "pause" });
  stopping.abort();
  expect(await outcome).toMatchObject({ status: "interrupted" });
  // The abort also ends the pause, and `runToEnd` then returns the interrupted outcome instead of
  // beginning a third run.
  expect(runs).toHaveLength(2);
});
