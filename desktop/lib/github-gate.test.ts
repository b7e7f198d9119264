/*
 * Exercises the desktop gate through the same layers a request passes: a map-backed registry, the
 * gate's wrapper around it, and the request handlers on top. `openGate` builds that stack and
 * returns a `signIn` switch, so a test can send a request, unlock, and send it again. The choice
 * of local mode and the shared credential are kept on disk, which is why the tests share a data
 * folder variable that is renewed for each. Two tests also check the client's identity functions
 * directly.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import {
  chooseLocalMode,
  githubIdentityGateMisconfigured,
  githubIdentityGateRequired,
  readIdentityCredential,
} from "@zova/client/github-identity-gate";
import type { RequestRegistry } from "@zova/shell/shell";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createGitHubGate, installGitHubIpcGate, registerContinueWithoutSignIn } from "./github-gate.ts";
import { createRequestHandlers } from "./request-handlers.ts";

let dataDir: string;
beforeEach(() => {
  // A new folder each time, since a stored choice of local mode would leave the next test's gate
  // unlocked.
  dataDir = mkdtempSync(join(tmpdir(), "zova-gate-"));
});
afterEach(() => rmSync(dataDir, { recursive: true, force: true }));

const event = { sender: {} } as Parameters<Parameters<RequestRegistry["handle"]>[1]>[0];

/** Requests behind a gate that is locked until `signedIn`. */
function openGate(required = true) {
  // The gate reads this through a closure at each check, so `signIn` works without building a new
  // gate.
  let signedIn = false;
  // Holds the wrapped handlers, requests and sends alike, under their full channel names, so
  // `request` meets the gate as a real caller would.
  const handlers = new Map<string, (...args: never[]) => unknown>();
  const registry: RequestRegistry = {
    handle: (channel, handler) => handlers.set(channel, handler),
    on: (channel, listener) => handlers.set(channel, listener),
  };
  const gate = createGitHubGate({ required, dataDir, hasCredential: () => signedIn });
  return {
    gate,
    requests: createRequestHandlers(installGitHubIpcGate(registry, gate.locked)),
    // Being async, it lets a test await a plain listener too, and turns a synchronous throw into a
    // rejection.
    request: async (channel: string, ...values: unknown[]) =>
      handlers.get(channel)!(event as never, ...(values as never[])),
    signIn: () => {
      signedIn = true;
    },
  };
}

test("while locked only open requests run; signing in opens the rest at once", async () => {
  const { requests, request, signIn } = openGate();
  const send = vi.fn(() => ({ ok: true }) as const);
  requests.handle("sendMessage", send);
  requests.handle("stopAll", () => ({ requested: 0, stopped: 0, failedJobIds: [] }));
  await expect(request("zova:sendMessage", {})).rejects.toThrow(
    "ZOVA is locked until a GitHub identity is verified (zova:sendMessage is gated). Sign in",
  );
  // The refusal has to come before the handler runs, not merely replace its reply.
  expect(send).not.toHaveBeenCalled();
  await expect(request("zova:stopAll")).resolves.toMatchObject({ requested: 0 });
  signIn();
  await expect(request("zova:sendMessage", {})).resolves.toEqual({ ok: true });
});

test("a revocation tells little while locked, and everything once it isn't", async () => {
  const { requests, request, signIn } = openGate();
  // `account` isn't among the fields kept for this channel, so only `ok` and `reason` may come
  // through.
  let reply: unknown = { reason: "r", ok: false, account: "secret" };
  requests.handle("byokRemove", () => reply);
  expect(await request("zova:byokRemove", {})).toEqual({ ok: false, reason: "r" });
  // A reply that is no object has no fields to pick from and shrinks to an empty one.
  reply = "text";
  expect(await request("zova:byokRemove", {})).toEqual({});
  // The sign-in happens inside the handler, so the lock must be asked again afterwards for the
  // full reply to get through.
  requests.handle("byokDisable", () => {
    signIn();
    return { ok: true, account: "mine" };
  });
  expect(await request("zova:byokDisable", {})).toEqual({ ok: true, account: "mine" });
});

test("a terminal isn't opened while locked", async () => {
  const { requests, request, signIn } = openGate();
  const open = vi.fn();
  requests.onOpenTerminal(open);
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  // A send has no reply to reject, so this resolves and the drop shows only in the console.
  await request("zova:openTerminal", { sessionId: "t" });
  expect(error).toHaveBeenCalledExactlyOnceWith("[github-gate] dropped gated send: zova:openTerminal");
  error.mockRestore();
  signIn();
  await request("zova:openTerminal", { sessionId: "t" });
  expect(open).toHaveBeenCalledExactlyOnceWith({ sessionId: "t" }, event);
});

test("continuing without a sign-in is remembered", async () => {
  const { gate, requests, request } = openGate();
  const onOpened = vi.fn();
  registerContinueWithoutSignIn(requests, { dataDir, gate, onOpened });
  expect(gate.state()).toEqual({ required: true, satisfied: false });
  expect(await request("zova:continueWithoutSignIn")).toEqual({ ok: true });
  expect(onOpened).toHaveBeenCalledOnce();
  // A second gate over the same folder has no credential either, so "local" can only come from
  // what was stored.
  expect(openGate().gate.identityState()).toBe("local");
  expect(gate.state()).toMatchObject({ required: true, satisfied: true, localMode: true, identityNeeded: {} });
  // A path that can't be used answers false, the case in which the request handler throws instead
  // of answering ok.
  expect(chooseLocalMode(join(dataDir, "github-local-mode", "no-directory"))).toBe(false);
});

test("a build without a client id asks nobody", () => {
  // Set, but not accepted as a client id: the gate isn't required, and a distributed build counts
  // as misconfigured.
  const env = { ZOVA_GITHUB_CLIENT_ID: " short " };
  expect(githubIdentityGateRequired({ env })).toBe(false);
  expect(githubIdentityGateMisconfigured({ env, distributed: true })).toBe(true);
  expect(githubIdentityGateRequired({ env: { ZOVA_GITHUB_CLIENT_ID: "Iv1.0123456789" } })).toBe(true);
  const { gate, signIn } = openGate(false);
  // An unarmed gate doesn't lock, yet `satisfied` still follows the credential: false here, true
  // after the sign-in.
  expect([gate.identityState(), gate.locked(), gate.state().satisfied]).toEqual(["unarmed", false, false]);
  signIn();
  expect(gate.state().satisfied).toBe(true);
});

test("what no feature answers rejects with a sentence", async () => {
  // With the gate unarmed, the rejection below can't be the lock's refusal.
  const { requests, request } = openGate(false);
  requests.handle("getState", vi.fn());
  requests.refuseUnbuilt();
  await expect(request("cost:analysis", {})).rejects.toThrow("This part of ZOVA is not built yet.");
  expect(() => requests.handle("getState", vi.fn())).toThrow("getState has two handlers.");
});

test("a shared sign-in that can't be read never shows its text", () => {
  expect(readIdentityCredential(dataDir)).toMatchObject({ ok: false, reason: "absent" });
  // The closing brace is left out so that parsing fails. A JSON parse error may quote its input,
  // so the whole result is searched for the token.
  writeFileSync(join(dataDir, "github-identity.json"), '{"token":"secret"');
  expect(JSON.stringify(readIdentityCredential(dataDir))).not.toContain("secret");
  // The extra field must be dropped: the exact comparison below would fail if `more` came through.
  writeFileSync(join(dataDir, "github-identity.json"), '{"token":"t","github":{"login":"ada"},"more":1}');
  expect(readIdentityCredential(dataDir)).toEqual({ ok: true, credential: { token: "t", github: { login: "ada" } } });
});
