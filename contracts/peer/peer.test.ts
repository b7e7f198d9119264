/*
 * Checks the peer schemas at their edges: channel names, messages, claims, coordinates and gateway
 * requests. Most refusals run through refusalsOf, which takes the name of a sample and changes to
 * it by dotted path and returns the refusals as texts. The remaining tests parse small literals to
 * show which values are filled in, trimmed or turned away.
 */
import { expect, test } from "vitest";
import { refusalsOf } from "../sample-refusals.ts";
import { A2aCardRequest, A2aRequestEnvelope, A2aTaskId, normalizeNoArgumentCardParams } from "./a2a-gateway.ts";
import { ClaimCoordinate, claimCoordinateProblem, parseClaimCoordinate } from "./coordinate.ts";
import { FindingPublication } from "./coordination.ts";
import { normalizePeerChannelName, PeerAckRequest, PeerMessageSend } from "./message.ts";

// 48 characters pass and 49 don't. A dash is allowed but not in first place, and a dot isn't
// allowed anywhere.
test.each([
  ["  Design-2 ", "design-2"],
  ["x".repeat(48), "x".repeat(48)],
  ["x".repeat(49), null],
  ["-design", null],
  ["a.b", null],
])("channel name %j is read as %j", (text, name) => {
  expect(normalizePeerChannelName(text)).toBe(name);
});

// An empty list means that the changed sample still parses. Zod's own refusals show their code,
// such as too_big, and the schemas' own rules show their sentence. The pairs sit on either side of
// a limit: a ttlMs of 999 is one below the least, and 86,400,000, a full day, is itself accepted.
// The sample message has a replyTo, so an external address alone passes and fails only once
// replyTo is set to undefined. The id 2 ** 53 is one more than the largest safe integer.
test.each<[string, Record<string, unknown>, string[]]>([
  ["PeerMessageSend", { body: "x".repeat(2001) }, ["body: too_big"]],
  ["PeerMessageSend", { ttlMs: 999 }, ["ttlMs: too_small"]],
  ["PeerMessageSend", { ttlMs: 86_400_000 }, []],
  ["PeerMessageSend", { ttlMs: 1000.5 }, ["ttlMs: invalid_type"]],
  ["PeerMessageSend", { fromJobId: "job-9" }, [": unrecognized_keys"]],
  ["PeerMessageSend", { to: { kind: "external", peer: "vendor" } }, []],
  [
    "PeerMessageSend",
    { to: { kind: "external", peer: "vendor" }, replyTo: undefined },
    ["replyTo: an external address requires replyTo"],
  ],
  ["PeerInboxPage", { "messages.0.body": "x".repeat(10_000), "messages.0.bodyTruncated": true }, []],
  [
    "PeerInboxPage",
    { "messages.0.fromRole": "external" },
    ['messages.0.originClass: fromRole "external" and originClass "external" must appear together'],
  ],
  ["ClaimResult", { "granted.0.coordinate": "/lib" }, ["granted.0.coordinate: claim coordinates must be relative"]],
  [
    "ClaimResult",
    { "dependencyWarnings.0.requestedCoordinate": undefined },
    ["dependencyWarnings.0.requestedCoordinate: invalid_type"],
  ],
  [
    "A2aSendRequest",
    { "params.message.parts.1": { text: "two" } },
    ["params.message.parts: exactly one text part is required"],
  ],
  [
    "A2aSendRequest",
    { "params.message.metadata": { zova: {} } },
    ["params.message.parts: ZOVA metadata may appear once, as metadata or one data part"],
  ],
  [
    "A2aSendRequest",
    { "params.message.messageId": "a2at_1" },
    ["params.message.messageId: messageId uses a ZOVA-reserved prefix"],
  ],
  [
    "A2aSendRequest",
    { "params.message.messageId": "a b" },
    ["params.message.messageId: messageId is one opaque token"],
  ],
  ["A2aSendRequest", { "params.message.extensions": ["x"] }, ["params.message.extensions: too_big"]],
  ["A2aSendRequest", { id: 2 ** 53 }, ["id: too_big"]],
])("%s with %j", (name, changes, refusals) => {
  // Compares the whole list, so a change that causes a second, unexpected refusal fails the row
  // too.
  expect(refusalsOf(name, changes)).toEqual(refusals);
});

test("what a sender leaves out is filled in", () => {
  const bare = { to: { kind: "crew" }, kind: "status", subject: " Done ", body: "Done" };
  // The padded subject from `bare` is overridden because the parse trims it; `refs` was never
  // given and comes back with its three empty lists.
  expect(PeerMessageSend.parse(bare)).toEqual({
    ...bare,
    subject: "Done",
    refs: { files: [], symbols: [], noteIds: [] },
  });
  expect(PeerAckRequest.parse({})).toEqual({ outcome: "received" });
  const finding = FindingPublication.parse({ text: "Slow", kind: "attempt", subject: "Start" });
  expect([finding.to, finding.coordinates]).toEqual([{ kind: "crew" }, []]);
});

const notCanonical = "claim coordinates must be canonical";
// An object is the parsed form of an accepted text, a string the sentence for a refused one.
// "API:store" is a path because prefixes are matched in lower case, and the row with backslashes
// shows that they separate segments just as slashes do.
test.each([
  ["lib/store", { kind: "path", value: "lib/store", file: "lib/store" }],
  ["lib/store#load", { kind: "symbol", value: "lib/store#load", file: "lib/store" }],
  ["api:store.load", { kind: "api", value: "store.load", file: null }],
  ["test:lib/store.test", { kind: "test", value: "lib/store.test", file: "lib/store.test" }],
  ["API:store", { kind: "path", value: "API:store", file: "API:store" }],
  ["lib/store#load#x", "a symbol coordinate names exactly one symbol"],
  ["/lib", "claim coordinates must be relative"],
  ["src/../x", notCanonical],
  ["src\\..\\x", notCanonical],
  ["./x", notCanonical],
  ["#load", notCanonical],
  ["api:", "a api: coordinate is one canonical token after the prefix (no whitespace, no '#')"],
  [
    "test:../x",
    "a test: coordinate is one canonical token after the prefix (no whitespace, no '#', a workspace-relative test path)",
  ],
])("coordinate %s", (text, expected) => {
  // The problem is null for a canonical text, so `??` goes on to the parsed form, and one table
  // serves both outcomes.
  expect(claimCoordinateProblem(text) ?? parseClaimCoordinate(text)).toEqual(expected);
});

test("a padded coordinate is kept without its padding, and 320 characters are the most", () => {
  expect(ClaimCoordinate.parse("  lib/store ")).toBe("lib/store");
  // A run of x is a canonical path in itself, so only its length, one over the limit, can refuse
  // it.
  expect(ClaimCoordinate.safeParse("x".repeat(321)).success).toBe(false);
});

test("the gateway bounds any request and admits the card request without params", () => {
  const card = { jsonrpc: "2.0", id: 1, method: "GetExtendedAgentCard" };
  // The card has no `params` at all and is normalized before it is parsed; the next check shows
  // that a params object with a member is refused.
  expect(A2aCardRequest.safeParse(normalizeNoArgumentCardParams(card)).success).toBe(true);
  expect(A2aCardRequest.safeParse({ ...card, params: { a: 1 } }).success).toBe(false);
  // Builds p0 to p8, nine members, one more than the envelope admits.
  const params = Object.fromEntries(Array.from({ length: 9 }, (_, index) => [`p${index}`, index]));
  expect(A2aRequestEnvelope.safeParse({ ...card, params }).error?.issues[0]?.message).toBe(
    "params may contain at most 8 members",
  );
  // Seven characters after the prefix are too few and eight are enough. The last id is 5 + 124 =
  // 129 characters long and is refused.
  expect(
    ["a2at_1234567", "a2at_12345678", `a2at_${"x".repeat(124)}`].map((id) => A2aTaskId.safeParse(id).success),
  ).toEqual([false, true, false]);
});
