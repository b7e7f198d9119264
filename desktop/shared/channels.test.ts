import { expect, test } from "vitest";
import { channelOf, REQUEST_METHODS, requestRow } from "./channels.ts";

test("231 requests, each on a channel of its own, 89 of them open while locked", () => {
  expect(new Set(REQUEST_METHODS.map(channelOf)).size).toBe(231);
  expect(REQUEST_METHODS.filter((method) => requestRow(method).open)).toHaveLength(89);
});

test("only open requests have an answer to cut", () => {
  const cut = REQUEST_METHODS.filter((method) => requestRow(method).keptWhileLocked);
  expect(cut).toEqual(["byokDisable", "byokRemove", "rolloverConsentRevoke", "delegationRevoke"]);
  expect(cut.every((method) => requestRow(method).open)).toBe(true);
});
