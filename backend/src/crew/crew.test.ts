/*
 * Drives crew planning, lane profiles and vendor model lists through the operator's and
 * orchestrator's clients of a running test brain. All tests share that brain and its store, so
 * what one changes is still there for the next.
 */
import { chmodSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { startTestWork, type TestWork } from "../testing/test-work.ts";

let work: TestWork;
beforeAll(async () => {
  work = await startTestWork();
});
afterAll(() => work.brain.stop());

it("plans a crew from the fleet, and keeps what the operator chose", async () => {
  const { brain, chatId } = work;
  const { operator } = brain;
  const proposed = await operator.getCrewRoles(chatId);
  expect(proposed.planStatus).toBe("proposed");
  // With nothing chosen, each dispatchable role is wanted, and the first fleet can fill all six.
  expect(proposed.plan.bindings).toHaveLength(6);
  expect(await operator.getCrewRoles("unknown")).toMatchObject({ planStatus: "proposed" });

  const choice = { chatId, roles: ["implementer" as const, "reviewer" as const] };
  // Two pins for one role: the later, kiro, must win. The model comes from the map keyed by role,
  // so it goes with either pin.
  const pinned = [
    { role: "reviewer" as const, vendor: "codex" as const },
    { role: "reviewer" as const, vendor: "kiro" as const },
  ];
  const models = { reviewer: { model: "m1", effort: null } };
  const { plan, planStatus } = await operator.assignCrewRoles({ ...choice, pinned, models });
  expect(planStatus).toBe("assigned");
  expect(plan.bindings).toMatchObject([
    { role: "implementer", assignedBy: "zova" },
    { role: "reviewer", vendor: "kiro", model: "m1", assignedBy: "human" },
  ]);
  const { turnId, orchestrator } = await work.startTurn();
  // The orchestrator asks for codex, but the operator's kiro pin outlasts it. Its role list does
  // replace the old one: implementer goes, scout comes, and reviewer stays only because of the
  // pin.
  const mine = [{ role: "reviewer" as const, vendor: "codex" as const }];
  const kept = await orchestrator.assignCrewRoles({ chatId, roles: ["scout"], pinned: mine });
  expect(kept.plan.bindings).toMatchObject([{ role: "reviewer", vendor: "kiro" }, { role: "scout" }]);

  // Without seats the two kinds of role part ways: the pinned reviewer stays in the plan as
  // blocked, while scout, which nobody pinned, finds no vendor and ends up in unfilled.
  await operator.setFleet({ kiro: 0, "claude-code": 0, codex: 0, cursor: 0, opencode: 0 });
  expect((await operator.getCrewRoles(chatId)).plan).toMatchObject({
    bindings: [{ role: "reviewer", blocked: true }],
    unfilled: ["scout"],
  });
  await work.finish(turnId);
});

it("launches a lane's agents as the operator set it", async () => {
  const { operator } = work.brain;
  expect((await operator.listLanes()).map(({ key }) => key)).toContain("claude-code");
  const { profile, version } = await operator.getLaneProfile("claude-code");
  // Version 0 is the profile before the first save, which then gives 1.
  expect(version).toBe(0);
  expect(await operator.putLaneProfile("claude-code", { ...profile, model: "opus" })).toEqual({ version: 1 });
  await work.say("hello");
  // The saved profile must reach the claimed work whole, with only the model changed.
  expect((await work.claim()).profile).toEqual({ ...profile, model: "opus" });
  await expect(operator.putLaneProfile("nobody", profile)).rejects.toMatchObject({ status: 404 });
});

it("asks a vendor's tool for its models, and keeps the last list when that fails", async () => {
  const { operator, dataDir } = work.brain;
  const bin = join(dataDir, "bin");
  mkdirSync(bin);
  const tool = join(bin, "opencode");
  const prints = (script: string) => writeFileSync(tool, `#!/bin/sh\n${script}\n`);
  prints("echo 'acme/large'; echo 'acme/small'");
  // Needed once only: writing the script again later keeps the mode of the existing file.
  chmodSync(tool, 0o755);
  // The script's folder comes first, so a search for opencode finds it before any installed one.
  vi.stubEnv("PATH", `${bin}:/usr/bin:/bin`);
  const listed = await operator.getVendorModels("opencode");
  expect(listed).toMatchObject({
    models: [{ id: "acme/large" }, { id: "acme/small" }],
    discovery: { source: "vendor" },
  });
  // The same tool now fails, and the refresh makes the brain ask it again. The earlier list must
  // come back, marked stale and with a reason.
  prints("exit 1");
  expect(await operator.getVendorModels("opencode", { refresh: true })).toMatchObject({
    models: listed.models,
    discovery: { stale: true, reason: "OpenCode didn't list its models." },
  });
  expect(await operator.getVendorModels("codex")).toMatchObject({ discovery: { source: "registry", listable: true } });
  vi.unstubAllEnvs();
});
