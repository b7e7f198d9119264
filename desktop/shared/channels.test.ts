import { expect, test } from "vitest";
import { channelOf, REQUEST_METHODS, requestRow } from "./channels.ts";

test("232 requests, each on a channel of its own, 90 of them open while locked", () => {
  expect(new Set(REQUEST_METHODS.map(channelOf)).size).toBe(232);
  expect(REQUEST_METHODS.filter((method) => requestRow(method).open)).toHaveLength(90);
});

test("only open requests have an answer to cut", () => {
  const cut = REQUEST_METHODS.filter((method) => requestRow(method).keptWhileLocked);
  expect(cut).toEqual(["byokDisable", "byokRemove", "rolloverConsentRevoke", "delegationRevoke"]);
  expect(cut.every((method) => requestRow(method).open)).toBe(true);
});
