/*
 * Checks how a crew configuration is made from arbitrary input and how the orchestrator's seat
 * changes hands, using the real vendor rules. The expected values follow the built-in lane
 * defaults, so a changed default shows up here.
 */
import { expect, test } from "vitest";
import {
  DEFAULT_CREW_CONFIG,
  normalizeCrewConfig,
  rememberOrchestratorPrefs,
  selectOrchestratorVendor,
  withLaneDefaultModel,
} from "./crew-config.ts";

test("anything becomes a complete configuration", () => {
  const fromNothing = normalizeCrewConfig(undefined);
  expect(fromNothing).toEqual({
    ...DEFAULT_CREW_CONFIG,
    orchestratorModel: "sonnet",
    orchestratorByVendor: { "claude-code": { model: "sonnet", effort: "medium" } },
  });
  expect(normalizeCrewConfig([])).toEqual(fromNothing);
  // An empty model that was given stays empty; only a missing one takes the lane's "sonnet".
  expect(normalizeCrewConfig(DEFAULT_CREW_CONFIG).orchestratorModel).toBe("");
  expect(normalizeCrewConfig(fromNothing)).toEqual(fromNothing);
});

test("what doesn't fit falls back, member by member", () => {
  const crew = normalizeCrewConfig({
    orchestratorVendor: "codex",
    orchestratorModel: "gpt-custom",
    orchestratorEffort: "max",
    orchestratorByVendor: { codex: { model: "gpt-custom", effort: "huge" }, nobody: { model: "x" } },
    laneDefaults: { codex: { model: "--flag", effort: "xhigh" }, cursor: { model: " " }, kiro: 7, nobody: {} },
  });
  expect(crew).toMatchObject({
    orchestratorVendor: "codex",
    orchestratorModel: "gpt-custom",
    orchestratorEffort: "max",
  });
  // The remembered entry replaces the one made from the seat: "gpt-custom" isn't a listed model
  // and becomes empty, "huge" becomes "medium", and the unknown vendor is dropped.
  expect(crew.orchestratorByVendor).toEqual({ codex: { model: "", effort: "medium" } });
  // Codex loses both its refused model and "xhigh", which lanes don't offer; cursor's blank model
  // counts as a chosen empty one.
  expect(crew.laneDefaults).toEqual({
    ...DEFAULT_CREW_CONFIG.laneDefaults,
    cursor: { model: "", effort: "medium" },
  });
});

test("a vendor gets back what it last ran with", () => {
  const crew = rememberOrchestratorPrefs(normalizeCrewConfig(undefined), { model: "opus", effort: "high" });
  const codex = selectOrchestratorVendor(crew, "codex");
  // Codex has no remembered choice yet, so it starts empty and at medium.
  expect(codex).toMatchObject({ orchestratorVendor: "codex", orchestratorModel: "", orchestratorEffort: "medium" });
  expect(selectOrchestratorVendor(codex, "claude-code")).toMatchObject({
    orchestratorModel: "opus",
    orchestratorEffort: "high",
  });
});

test("a dispatch without a model takes its lane's", () => {
  const crew = normalizeCrewConfig(undefined);
  expect(withLaneDefaultModel(crew, { vendor: "codex", model: " " }).model).toBe("gpt-5.6-sol");
  expect(withLaneDefaultModel(crew, { vendor: "codex", model: "own" }).model).toBe("own");
  // This vendor has no lane, so no model is added.
  expect(withLaneDefaultModel(crew, { vendor: "opencode" })).toEqual({ vendor: "opencode" });
});
