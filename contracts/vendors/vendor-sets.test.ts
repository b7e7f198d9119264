/*
 * Pins down what the vendor sets answer from the registry: who may coordinate, write or be taken
 * over, the order of preference, effort levels and sessions, and with them the defaults and checks
 * of the lane profile. Many cases pass ids that are no vendor, because these functions take any
 * string and must answer without throwing.
 */
import { expect, test } from "vitest";
import { isDefaultModel, laneProfileSchema } from "./lane-profile.ts";
import { NO_SESSION_CAPABILITY } from "./session-driver.ts";
import { isVendorId } from "./vendor-id.ts";
import * as vendors from "./vendor-sets.ts";

/**
 * In registry order and without "fake", whose absence the tests below rely on.
 */
const publicVendors = ["claude-code", "codex", "cursor", "opencode", "kiro"];

test("the registry answers who may do what", () => {
  expect(vendors.publicVendorIds()).toEqual(publicVendors);
  expect(vendors.fleetVendorIds()).toEqual(publicVendors);
  expect(vendors.coordinatorVendorIds()).toEqual(publicVendors);
  expect(vendors.terminalTakeoverVendorIds()).toEqual(["claude-code", "codex", "cursor", "opencode"]);
  expect(vendors.defaultCoordinatorVendor()).toBe("claude-code");
});

test.each<[string[] | null | undefined, string[]]>([
  [
    ["kiro", "fake", "kiro"],
    ["kiro", "claude-code", "codex", "cursor", "opencode"],
  ],
  [["codex"], ["codex", "claude-code", "cursor", "opencode", "kiro"]],
  [[], publicVendors],
  [null, publicVendors],
])("preferring %j, the coordinators are %j", (preferred, order) => {
  // Preferred ids come first, once each, and the other coordinators follow in registry order. In
  // the first case "fake" is dropped and the second "kiro" ignored.
  expect(vendors.coordinatorPreference(preferred)).toEqual(order);
});

test.each<[string, string, boolean, "vendor-native" | "zova-profile", number]>([
  ["codex", "Codex", true, "vendor-native", 7],
  ["kiro", "Kiro", true, "zova-profile", 7],
  ["openai", "openai", true, "zova-profile", 0],
  ["constructor", "constructor", true, "zova-profile", 0],
  ["term:my-agent", "term:my-agent", false, "zova-profile", 0],
  ["ext:my-agent", "ext:my-agent", false, "zova-profile", 0],
])(
  "%s is called %s, may hold write authority: %s, is bounded by %s and holds %i roles",
  (id, label, write, boundary, roles) => {
    // An unknown id is its own label and holds no roles. "constructor" shows that names inherited
    // from Object aren't taken for vendors.
    expect(vendors.vendorLabel(id)).toBe(label);
    expect(vendors.vendorMayHoldWriteAuthority(id)).toBe(write);
    expect(vendors.vendorWriteBoundary(id)).toBe(boundary);
    expect(vendors.vendorRoleCeiling(id)).toHaveLength(roles);
  },
);

test.each<[string, string | undefined, string[]]>([
  ["codex", "gpt-5.4-mini", ["low", "medium", "high"]],
  ["codex", undefined, ["low", "medium", "high", "xhigh", "max"]],
  ["codex", "constructor", ["low", "medium", "high", "xhigh", "max"]],
  ["cursor", undefined, []],
  ["openai", undefined, []],
])("effort levels of %s with model %s", (vendor, model, levels) => {
  // A model with levels of its own narrows the list, as "gpt-5.4-mini" does to three; an unknown
  // or absent model gets the vendor's full list.
  expect(vendors.effortLevelsOf(vendor, model)).toEqual(levels);
});

test("what isn't a vendor has no session and no refusal", () => {
  // `toBe` asks for the shared constant itself, not an equal copy; the capital letter alone makes
  // "Codex" no vendor.
  expect(vendors.sessionCapability("Codex")).toBe(NO_SESSION_CAPABILITY);
  expect(vendors.sessionCapability("claude-code")).toMatchObject({ driver: "claude-sdk", canSend: false });
  expect(isVendorId("Codex")).toBe(false);
  expect(vendors.modelRefusalForRole("opencode", " opencode/big-pickle ", "reviewer")).toBeNull();
});

test("a lane profile fills its defaults and names one way to each server", () => {
  const profile = laneProfileSchema.parse({ unknown: 1 });
  // Parsing a profile again must change nothing, so one with its defaults filled in can pass the
  // schema repeatedly.
  expect(laneProfileSchema.parse(profile)).toEqual(profile);
  const server = (ways: object) => laneProfileSchema.safeParse({ mcpServers: [{ name: "a", ...ways }] });
  expect(server({ url: "https://mcp.example" }).success).toBe(true);
  // Neither way and both ways at once must fail with the same message.
  for (const ways of [{}, { command: "a", url: "https://mcp.example" }]) {
    expect(server(ways).error?.issues[0]?.message).toBe("Exactly one of command (stdio) or url (http) must be set.");
  }
  // Spaces around the name are ignored, but case counts, a longer name doesn't match, and a value
  // that isn't a string gives false.
  expect([" zova/default ", "ZOVA/default", "zova/default-2", 1].map(isDefaultModel)).toEqual([
    true,
    false,
    false,
    false,
  ]);
});
