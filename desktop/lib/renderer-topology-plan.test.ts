import { expect, test } from "vitest";
import { requireRendererTopologyPlan } from "./renderer-topology-plan.ts";

const seat = { seatId: " lead ", parentSeatId: null, role: "orchestrator", vendor: "codex", model: "gpt" };
const plan = {
  version: 1,
  request: { version: 1 },
  candidateId: "c1",
  seats: [seat],
  evaluatedAt: "2026-01-01T00:00:00Z",
  evidenceFingerprint: "a".repeat(64),
};

test("a plan is taken as a record or as its text", () => {
  const read = {
    ...plan,
    request: { version: 1, constraints: {}, preferences: {} },
    seats: [{ ...seat, seatId: "lead" }],
  };
  expect(requireRendererTopologyPlan(plan)).toEqual(read);
  expect(requireRendererTopologyPlan(JSON.stringify(plan))).toEqual(read);
});

test.each([
  [3, /issues\.$/],
  ["{half", /issues: it is no JSON text$/],
  [{ ...plan, more: 1 }, /issues: .*more/s],
  [{ ...plan, seats: [seat, seat] }, /seat ids must be unique/],
  [{ ...plan, seats: [{ ...seat, parentSeatId: "gone" }] }, /parent seat gone does not exist/],
  [{ ...plan, request: { version: 1, constraints: { exactCount: 65 } } }, /exactCount/],
])("%j is refused", (sent, refusal) => expect(() => requireRendererTopologyPlan(sent)).toThrow(refusal));
