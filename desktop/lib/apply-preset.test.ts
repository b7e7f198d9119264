/*
 * Applies presets through the real request handler with a fake client and in-memory settings, then
 * looks at the lane profile written and the crew shown. The last test calls publishLaneDefaults
 * directly, to see which lanes it writes when the crew changes. openLanes takes the stored profile
 * and the leading vendor, the two things the outcomes depend on.
 */
import { laneProfileSchema } from "@zova/contracts/vendors/lane-profile";
import { expect, test, vi } from "vitest";
import { DEFAULT_CREW_CONFIG, selectOrchestratorVendor } from "../shared/crew-config.ts";
import { registerPresets } from "./apply-preset.ts";
import { publishLaneDefaults } from "./lane-settings.ts";
import { createRequestHandlers } from "./request-handlers.ts";
import { DEFAULT_SETTINGS } from "./settings.ts";

function openLanes(profile: object = {}, leader = "claude-code") {
  // The read gives version 4 and the write 5, so a test can tell that the version in the answer
  // comes from the write.
  const client = {
    listLanes: async () => [
      { id: "claude-code", key: "claude-code" as const },
      { id: "codex", key: "codex" as const },
    ],
    getLaneProfile: vi.fn(async () => ({ profile: laneProfileSchema.parse(profile), version: 4 })),
    putLaneProfile: vi.fn(async () => ({ version: 5 })),
  };
  const settings = {
    profile: { ...DEFAULT_SETTINGS, crew: selectOrchestratorVendor(DEFAULT_CREW_CONFIG, leader) },
    // Changes the object in place, so a test sees the new crew through settings.profile.
    change: (members: object) => Object.assign(settings.profile, members),
    saveBestEffort: () => true,
  };
  // A placeholder until registration replaces it. The apply function returned below calls it
  // through a closure and so reaches the real handler.
  let ask = async (_presetId: string): Promise<unknown> => undefined;
  const requests = createRequestHandlers({
    handle(channel, handler) {
      if (channel === "zova:applyPreset") ask = async (presetId) => handler({ sender: {} as never }, { presetId });
    },
    on() {},
  });
  registerPresets(requests, { client, settings });
  return { client, settings, apply: (presetId: string) => ask(presetId) };
}

test("a preset sets up the lane of the vendor that leads, and the crew shows it", async () => {
  const { client, settings, apply } = openLanes({ rawConfig: { model_verbosity: "low" } }, "codex");
  expect(await apply("quick")).toMatchObject({ preset: { vendor: "codex" }, laneProfileVersion: 5 });
  // model_verbosity was in the stored profile and must survive: the preset adds its effort beside
  // it and doesn't replace the raw config.
  expect(client.putLaneProfile).toHaveBeenCalledExactlyOnceWith(
    "codex",
    expect.objectContaining({
      model: "gpt-5.6-luna",
      permissionMode: "auto-edits",
      rawConfig: { model_verbosity: "low", model_reasoning_effort: "low" },
    }),
  );
  expect(settings.profile.crew.laneDefaults.codex).toEqual({ model: "gpt-5.6-luna", effort: "low" });
});

test("the new effort takes the place of older ones", async () => {
  // With kiro leading, the preset still goes to the claude-code lane. Both spellings of the old
  // effort, the pair and the one with an equals sign, have to go, or they would compete with the
  // new one; the unrelated --debug stays.
  const { client, apply } = openLanes({ extraArgs: ["--effort", "low", "--debug", "--effort=max"] }, "kiro");
  await apply("careful");
  const configured = expect.objectContaining({ model: "opus", extraArgs: ["--debug", "--effort", "high"] });
  expect(client.putLaneProfile).toHaveBeenCalledExactlyOnceWith("claude-code", configured);
});

// A blank id is trimmed to nothing and refused as invalid, while a well-formed unknown id gets its
// own message. Neither may write a profile.
test.each([
  [" ", "A valid preset id is required."],
  ["none", "Preset 'none' is not configured."],
])("refuses the preset %j", async (presetId, refusal) => {
  const { client, apply } = openLanes();
  await expect(apply(presetId)).rejects.toThrow(refusal);
  expect(client.putLaneProfile).not.toHaveBeenCalled();
});

test("workers run with what the crew says: what changed, and at first what nobody has set up", async () => {
  const { client } = openLanes({ model: "opus" });
  const crew = DEFAULT_CREW_CONFIG;
  // Without a previous crew, lanes that already have a stored version, 4 here, are left as they
  // are.
  await publishLaneDefaults(client, crew);
  // The orchestrator's model is no lane default, so changing it writes nothing.
  await publishLaneDefaults(client, { ...crew, orchestratorModel: "opus" }, crew);
  expect(client.putLaneProfile).not.toHaveBeenCalled();
  const laneDefaults = { ...crew.laneDefaults, kiro: { model: "", effort: "low" as const } };
  await publishLaneDefaults(client, { ...crew, laneDefaults }, crew);
  // The stored profile said "opus"; the empty model in the crew clears it, which leaves a profile
  // of plain defaults.
  expect(client.putLaneProfile).toHaveBeenCalledExactlyOnceWith("kiro", laneProfileSchema.parse({}));
  // Version 0 stands for a lane nobody has set up yet.
  client.getLaneProfile.mockResolvedValue({ profile: laneProfileSchema.parse({}), version: 0 });
  await publishLaneDefaults(client, crew);
  // The count includes the earlier write for kiro, so this last call made four.
  expect(client.putLaneProfile).toHaveBeenCalledTimes(5);
});
