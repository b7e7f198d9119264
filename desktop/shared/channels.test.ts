/*
 * Checks two rules of the request table: no two requests share a channel, and only open requests
 * list members kept while locked.
 */
import { expect, test } from "vitest";
import { channelOf, REQUEST_METHODS, requestRow } from "./channels.ts";

test("each request has a channel of its own", () => {
  expect(new Set(REQUEST_METHODS.map(channelOf)).size).toBe(REQUEST_METHODS.length);
});

test("only open requests have an answer to cut", () => {
  const cut = REQUEST_METHODS.filter((method) => requestRow(method).keptWhileLocked);
  expect(cut.filter((method) => !requestRow(method).open)).toEqual([]);
});
