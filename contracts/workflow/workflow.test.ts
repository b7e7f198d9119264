/*
 * Checks what the workflow contracts refuse and which defaults they fill in. The big table names a
 * contract, the changes to try on it and the refusals expected, and hands both to the shared
 * helper refusalsOf. An empty list means the changed value is accepted. Two smaller tests parse
 * values directly, one for defaults and one for the paths a step may claim.
 */
import { expect, test } from "vitest";
import { refusalsOf } from "../sample-refusals.ts";
import { DEFAULT_HARNESS_CONFIG } from "./harness.ts";
import { LoopConfig } from "./loop.ts";
import { OwnershipPath } from "./steps.ts";

/**
 * A single group name shared by the steps below, so that the number of steps using it and their
 * positions decide whether the group is valid.
 */
const parallel = { group: "parts", independent: true, paths: ["lib"] };
/**
 * The extra members are spread last, so they can also override the key, title or brief.
 */
const step = (stepKey: string, members: object = {}) => ({ stepKey, title: "Step", brief: "Do it", ...members });
const plain = step("plain");
const grouped = step("grouped", { parallel });

// An expected refusal reads as path, colon, message. One that starts with the colon has an empty
// path: it belongs to the whole value, as with a duplicate stepKey, which no single step causes
// alone. Limits are tested on both sides where it matters: 1800000 ms passes and 1800001 is
// refused.
test.each<[string, Record<string, unknown>, string[]]>([
  [
    "WorkflowTemplate",
    { "steps.1.stepKey": "plan", "steps.0.handoffTo": "ship" },
    [": duplicate stepKey 'plan'", ": handoffTo 'ship' does not match any stepKey"],
  ],
  ["WorkflowProposal", { steps: [plain, { ...plain, handoffTo: "ship" }] }, []],
  ["WorkflowProposal", { steps: [grouped] }, [": parallel group 'parts' must contain 2-3 steps"]],
  [
    "WorkflowProposal",
    { steps: [grouped, grouped, grouped, grouped] },
    [": parallel group 'parts' must contain 2-3 steps"],
  ],
  ["WorkflowProposal", { steps: [grouped, plain, grouped] }, [": parallel group 'parts' steps must be contiguous"]],
  [
    "WorkflowProposal",
    { steps: [grouped, { ...grouped, role: "human", gate: "gate", handoffTo: "x" }] },
    [
      "steps.1.parallel: parallel groups cannot contain human steps",
      "steps.1.parallel: parallel steps use the group fan-out gate, not per-step gates",
      "steps.1.parallel: parallel steps cannot declare handoffs inside the group",
    ],
  ],

  ["HarnessConfig", { evaluator: undefined }, [": critique_patch requires exactly one evaluator configuration"]],
  ["HarnessConfig", { loopKind: undefined }, [": critique_patch requires exactly one evaluator configuration"]],
  ["HarnessConfig", { "requires.worktree": false }, [": Evaluator harnesses require an isolated worktree"]],
  ["HarnessConfig", { "evaluator.laneKey": undefined }, []],
  [
    "HarnessConfig",
    { "evaluator.laneKey": "cursor" },
    ["evaluator.laneKey: lane is not authorized to run the evaluator loop"],
  ],
  ["HarnessConfig", { "evaluator.timeoutMs": 600_001 }, ["evaluator.timeoutMs: too_big"]],

  ["WorkflowAmendment", { steps: Array(12).fill(plain) }, []],
  ["WorkflowAmendment", { "steps.0.title": "Write it 🚀" }, []],
  [
    "WorkflowAmendment",
    { "steps.0.title": "Write\u202eit" },
    ["steps.0.title: title must be one line of plain text: no control, bidi, or invisible format characters"],
  ],
  ["WorkflowAmendment", { "steps.0.loop": { maxWallMs: 1_800_000 } }, []],
  [
    "WorkflowAmendment",
    { "steps.0.loop": { maxWallMs: 1_800_001 } },
    ["steps.0.loop: an appended step's loop budget may not exceed 1800000ms"],
  ],
  ["WorkflowAmendment", { "steps.0.onFail": "retry" }, ["steps.0.onFail: invalid_value"]],
  ["WorkflowAmendment", { "steps.0.parallel": parallel }, ["steps.0: unrecognized_keys"]],
])("%s with %j", (name, changes, refusals) => {
  // toEqual compares the whole list in order, so an additional refusal fails the row just as a
  // missing one does.
  expect(refusalsOf(name, changes)).toEqual(refusals);
});

// An overlay left out must stay an empty object; a default inside it would override a profile
// nobody meant to change.
test("what isn't said has its default, and an overlay sets nothing by itself", () => {
  expect(LoopConfig.parse({})).toEqual({ kind: "check_repair", maxIterations: 3, onExhaust: "escalate" });
  expect(DEFAULT_HARNESS_CONFIG).toEqual({
    description: "",
    profileOverlay: {},
    checks: [],
    requires: { interactive: false, worktree: false, inPlace: false, tools: [] },
    preauthorizedTools: [],
    budget: {},
    loopKind: "check_repair",
    memorySlice: { topics: [], modules: [], k: 5 },
    memoryCapture: "mine",
  });
});

// Redundant slashes and a leading ./ are tolerated, but a path that comes down to the root itself,
// such as ././., is refused, as are absolute paths, drive letters, network shares and a climb
// through .. even when it lands inside again.
test.each([
  ["lib/store", true],
  ["./lib/store/", true],
  ["lib//./store", true],
  [".", false],
  ["./", false],
  ["././.", false],
  ["/lib", false],
  ["C:/lib", false],
  ["C:\\lib", false],
  ["lib/../x", false],
  ["\\\\host\\share", false],
])("ownership path %s is valid: %s", (path, valid) => {
  // safeParse reports a refusal as success false instead of throwing, so valid and invalid rows
  // share one assertion.
  expect(OwnershipPath.safeParse(path).success).toBe(valid);
});
