/*
 * Runs seat lists through the topology validator and compares the messages it leaves. `refusals`
 * wraps the list in a custom Zod schema, since the validator only reports through a refinement
 * context. An accepted list gives an empty array. Expected messages are compared in order and in
 * full, so an extra complaint fails a case as surely as a missing one.
 */
import { expect, test } from "vitest";
import { z } from "zod";
import { validateTopologySlots } from "./topology-slots.ts";

type Slots = Parameters<typeof validateTopologySlots>[0];
const refusals = (slots: Slots) =>
  z
    .custom<Slots>()
    .superRefine(validateTopologySlots)
    .safeParse(slots)
    .error?.issues.map((issue) => issue.message) ?? [];

const seat = (seatId: string, parentSeatId: string | null = null) => ({ seatId, parentSeatId });

test.each<[string, Slots, string[]]>([
  ["a tree", [seat("a"), seat("b", "a"), seat("c", "a")], []],
  ["a repeated seat", [seat("a"), seat("a")], ["seat ids must be unique"]],
  ["a missing parent", [seat("a", "x")], ["parent seat x does not exist"]],
  ["two seats under each other", [seat("a", "b"), seat("b", "a")], ["topology must be acyclic"]],
  ["a seat under itself", [seat("a", "a")], ["topology must be acyclic"]],
])("%s", (_, slots, expected) => {
  expect(refusals(slots)).toEqual(expected);
});

test("a very long chain is judged at once", () => {
  // Each seat hangs under the one before it: s0 has no parent and s99999 names s99998.
  const chain = Array.from({ length: 100_000 }, (_, index) => seat(`s${index}`, index ? `s${index - 1}` : null));
  const start = performance.now();
  expect(refusals(chain)).toEqual([]);
  expect(performance.now() - start).toBeLessThan(2_000);
});
