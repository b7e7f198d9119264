/*
 * Runs the real bridge over a fake transport and checks both directions: which channel and values
 * a method call turns into, and which pushed events reach a page's listener. openBridge builds a
 * fresh bridge for a test and returns the exposed objects together with the recorded traffic.
 * Requests, one-way sends and subscriptions are recorded apart, since terminals open through a
 * send and get their answer as a push. The terminal tests use fake timers, so the ten second limit
 * costs no real time.
 */
import type { PagePort, PageTransport } from "@zova/shell/shell";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { OPEN_TERMINAL_CHANNEL, REQUEST_METHODS, TERMINAL_PORT_CHANNEL } from "../shared/channels.ts";
import type { OpenTerminalRequest, ZovaBridge, ZovaCloudBridge } from "../shared/requests.ts";
import { expose } from "./bridge.ts";

/**
 * The port is a second argument beside the value; ordinary events come without one.
 */
type Listener = (value: unknown, port?: PagePort) => void;

/** The bridge over a transport that records what it is given. */
function openBridge(pageArguments: string[] = []) {
  const requests: [channel: string, values: readonly unknown[]][] = [];
  const sent: OpenTerminalRequest[] = [];
  const listeners = new Map<string, Set<Listener>>();
  const exposed: Record<string, object> = {};
  const transport: PageTransport = {
    pageArguments,
    // Nothing is returned, so a bridge method resolves to undefined here and the tests look at the
    // recorded request instead.
    request: async (channel, values) => void requests.push([channel, values]),
    // Opening a terminal is the one message allowed to go one way; a send on another channel fails
    // the test at once.
    send: (channel, [request]) => {
      expect(channel).toBe(OPEN_TERMINAL_CHANNEL);
      sent.push(request as OpenTerminalRequest);
    },
    // Listeners are held in a set per channel, so ending a subscription removes that listener and
    // leaves the others. Ending it again deletes nothing.
    subscribe(channel, listener) {
      const channelListeners = listeners.get(channel) ?? new Set();
      listeners.set(channel, channelListeners.add(listener));
      return () => channelListeners.delete(listener);
    },
    expose: (name, value) => {
      exposed[name] = value;
    },
  };
  // Fills exposed synchronously, which is why zova and zovaCloud can be read right after it.
  expose(transport);
  return {
    zova: exposed.zova as ZovaBridge,
    zovaCloud: exposed.zovaCloud as ZovaCloudBridge,
    requests,
    sent,
    // Plays the main process. A push on a channel without listeners does nothing.
    push: (channel: string, value: unknown, port?: PagePort) => {
      for (const listener of listeners.get(channel) ?? []) listener(value, port);
    },
  };
}

const fakePort = () => ({ post: vi.fn(), onFrame: vi.fn(), close: vi.fn() });

// The counts are fixed on purpose: adding or removing a request method has to change this test
// too.
test("zova has 210 request methods and zovaCloud 22", async () => {
  const { zova, zovaCloud, requests } = openBridge();
  // Members that don't go through request are taken out first: on subscribes, glassVibrancy is a
  // boolean, and open below sends one way and would wait for a port. The nested groups are
  // flattened separately.
  const { on: _on, glassVibrancy: _glass, portfolioPins, workspaceLayout, terminal, ...plain } = zova;
  const { open: _open, ...terminalRequests } = terminal;
  const { onJobEvent: _onJobEvent, ...cloud } = zovaCloud;
  const methods = [plain, portfolioPins, workspaceLayout, terminalRequests].flatMap(Object.values);
  expect(methods).toHaveLength(210);
  expect(Object.keys(cloud)).toHaveLength(22);

  // The first value is "light" because setDeskTheme refuses anything but a theme name before it
  // sends. Methods that expect an object may still reject on these strings, hence the empty catch.
  for (const method of [...methods, ...Object.values(cloud)]) await method("light", "b", "c", "d").catch(() => {});
  // Counting distinct channels proves two things: no two methods share a channel, and no method
  // failed before its request was recorded.
  expect(new Set(requests.map(([channel]) => channel)).size).toBe(REQUEST_METHODS.length);
});

describe("what goes to the main process", () => {
  type Call = (zova: ZovaBridge, cloud: ZovaCloudBridge) => Promise<unknown>;
  // A row holds a title, the call, the channel expected and the exact list of values sent. The
  // codex rows show that flags are narrowed to real booleans: "yes" becomes false for refresh, and
  // 1 for discardUnreadable leaves the member out.
  test.each<[string, Call, string, unknown[]]>([
    ["nothing", (z) => z.getState(), "zova:getState", []],
    [
      "a value as given",
      (z) => z.sendMessage({ chatId: "c", message: "m" }),
      "zova:sendMessage",
      [{ chatId: "c", message: "m" }],
    ],
    ["a value under its name", (z) => z.selectChat("c"), "zova:selectChat", [{ chatId: "c" }]],
    ["a grouped method", (z) => z.terminal.close("t"), "zova:closeTerminal", [{ sessionId: "t" }]],
    ["a channel with a name of its own", (z) => z.getCostAnalysis({ days: 7 }), "cost:analysis", [{ days: 7 }]],
    ["several values", (_, c) => c.startSignin("o", "w", "codex"), "zova:cloud:startSignin", ["o", "w", "codex"]],
    ["a graph without options", (z) => z.gitnexusGraph("/r"), "zova:gitnexusGraph", [{ repoPath: "/r", force: false }]],
    [
      "a refresh that isn't true",
      (z) => z.vendorModels("codex", { refresh: "yes" as never }),
      "zova:vendorModelCatalog",
      [{ vendor: "codex", refresh: false }],
    ],
    [
      "a discard that isn't true",
      (z) => z.byokRemove("codex", { discardUnreadable: 1 }),
      "zova:byokRemove",
      [{ laneId: "codex" }],
    ],
    [
      "a discard",
      (z) => z.byokRemove("codex", { discardUnreadable: true }),
      "zova:byokRemove",
      [{ laneId: "codex", discardUnreadable: true }],
    ],
    ["no query", (z) => z.listApprovalGrants(), "zova:listApprovalGrants", [{}]],
    [
      "a raise",
      (z) => z.raiseDispatchBudget("j", { maxDescendantWallMs: 5 }),
      "zova:raiseDispatchBudget",
      [{ jobId: "j", maxDescendantWallMs: 5 }],
    ],
    ["a theme", (z) => z.setDeskTheme("dark"), "zova:setDeskTheme", ["dark"]],
  ])("%s", async (_, call, channel, values) => {
    const { zova, zovaCloud, requests } = openBridge();
    await call(zova, zovaCloud);
    // Comparing the whole record also shows that one call makes exactly one request.
    expect(requests).toEqual([[channel, values]]);
  });

  test("an unknown theme is refused before anything is sent", async () => {
    const { zova, requests } = openBridge();
    // The cast gets the wrong capital past the type checker, as an untyped page could.
    await expect(zova.setDeskTheme("Dark" as "dark")).rejects.toThrow("desk theme must be light, dark or system");
    expect(requests).toEqual([]);
  });
});

test("subscriptions take the push channels only, and end one by one", () => {
  const { zova, push } = openBridge();
  // The first two are real channels, but the terminal port and cloud job events have their own
  // ways in, so on must refuse them like an unknown name.
  for (const channel of ["zova:terminal-port", "zova:cloud:jobEvent", "zova:nope"]) {
    expect(() => zova.on(channel as "zova:status", () => {})).toThrow(`unknown event channel: ${channel}`);
  }

  const [first, second] = [vi.fn(), vi.fn()];
  const end = zova.on("zova:open-approval", first);
  zova.on("zova:open-approval", second);
  // Ended twice, to show that the second call neither throws nor takes the other listener away.
  end();
  end();
  push("zova:open-approval", { approvalId: "a" });
  expect(first).not.toHaveBeenCalled();
  expect(second).toHaveBeenCalledExactlyOnceWith({ approvalId: "a" });
});

test("glassVibrancy follows the page's arguments", () => {
  expect(openBridge(["--zova-glass=vibrancy"]).zova.glassVibrancy).toBe(true);
  expect(openBridge(["--zova-glass=opaque"]).zova.glassVibrancy).toBe(false);
});

describe("terminal ports", () => {
  // Opening a terminal starts a timer, so the fake clock must be in place before a test calls
  // open.
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());
  const spawn = { file: "shell", cwd: "." };

  test("a port reaches only the open that asked for it", async () => {
    const { zova, sent, push } = openBridge();
    // The expectation is attached before the second open rejects this promise; attached later, the
    // rejection would count as unhandled.
    const superseded = expect(zova.terminal.open("t", spawn)).rejects.toThrow(
      "terminal 't' superseded by a newer open",
    );
    const opening = zova.terminal.open("t", spawn);
    await superseded;

    const [late, own] = [fakePort(), fakePort()];
    // The first request's port arrives although a newer open of the same session is waiting. Its
    // requestId differs, so it must be closed and not handed over.
    push(TERMINAL_PORT_CHANNEL, sent[0], late);
    push(TERMINAL_PORT_CHANNEL, sent[1], own);
    expect(await opening).toBe(own);
    expect(late.close).toHaveBeenCalled();
  });

  test("an open without a port ends after 10 seconds; a later port is closed", async () => {
    const { zova, sent, push } = openBridge();
    // Attached before the clock moves, because the rejection happens while the timers advance.
    const refused = expect(zova.terminal.open("t", spawn)).rejects.toThrow(
      "terminal channel 't' did not open within 10000ms",
    );
    await vi.advanceTimersByTimeAsync(10_000);
    await refused;
    const port = fakePort();
    // The request has already timed out, so nothing is pending and the port has no taker.
    push(TERMINAL_PORT_CHANNEL, sent[0], port);
    expect(port.close).toHaveBeenCalled();
  });
});
