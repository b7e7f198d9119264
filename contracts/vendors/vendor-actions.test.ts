/*
 * Checks the path from the action table to what a user gets: the menu's chips, the readiness of a
 * vendor, the profile after a patch is merged, and the reasons for refusal. The expectations spell
 * out the real table, so adding, moving or regating an action changes them.
 */
import { expect, test } from "vitest";
import { laneProfileSchema } from "./lane-profile.ts";
import { mergeProfilePatch, resolveVendorAction } from "./resolve-vendor-action.ts";
import { buildVendorActionMenu, type VendorActionMenuOptions } from "./vendor-action-menu.ts";

const chips = (options: VendorActionMenuOptions) =>
  buildVendorActionMenu(options).map(({ actionId, chip }) => `${actionId}: ${chip}`);

test("the menu says how each action can be had", () => {
  // "review" is missing because it runs in interactive mode only; the list is in table order.
  expect(chips({ vendor: "codex" })).toEqual([
    "model: available",
    "effort: available",
    "verbosity: available",
    "permission-mode: available",
    "sandbox: available",
    "plan: limited \u26A0",
    "resume: limited \u26A0",
    "full-auto: needs approval",
  ]);
  // Interactive mode drops "system-prompt" and "cloud", which leaves the blocked action last.
  expect(chips({ vendor: "claude-code", mode: "interactive" }).at(-1)).toBe("strict-mcp-config: blocked");
  expect(chips({ vendor: "codex", mode: "interactive", actionId: "review" })).toEqual([
    "review: needs approval \u26A0",
  ]);
  // Every cursor action is one-shot, so nothing is left here.
  expect(chips({ vendor: "cursor", mode: "interactive" })).toEqual([]);
  expect(chips({ vendor: "fake" })).toEqual([]);
  expect(chips({ vendor: "fake", includeFake: true })).toHaveLength(2);
});

test("a vendor that is signed out isn't ready", () => {
  const row = {
    vendor: "codex",
    installed: true,
    authenticated: false,
    authState: "signed-out",
    detail: "",
    cliVersion: null,
  };
  expect(buildVendorActionMenu({ vendor: "codex", readiness: [row] })[0]?.ready).toBe(false);
  expect(buildVendorActionMenu({ vendor: "codex" })[0]?.ready).toBe(true);
});

test("an action becomes a change of the lane's profile", () => {
  const base = laneProfileSchema.parse({ rawConfig: { model_verbosity: "low" }, extraArgs: ["--x"] });
  const apply = (vendor: string, action: string, arg: string) =>
    mergeProfilePatch(base, resolveVendorAction(vendor, action, { mode: "one-shot", args: [arg] }).profilePatch ?? {});
  // The flag's arguments go after those the lane already has, while below `rawConfig` keeps its
  // old key beside the new one.
  expect(apply("claude-code", "effort", "high").extraArgs).toEqual(["--x", "--effort", "high"]);
  expect(apply("codex", "effort", "max").rawConfig).toEqual({ model_verbosity: "low", model_reasoning_effort: "max" });
  // As a plain replacement string "$&" would insert the matched "{arg}"; the resolver's replacer
  // functions keep it as typed.
  expect(apply("codex", "model", "a$&b").model).toBe("a$&b");
  expect(apply("codex", "permission-mode", "strict").permissionMode).toBe("strict");
});

test.each([
  ["claude-code", "effort", ["max"], "'max' is no level of Claude Code: low, medium, high."],
  ["claude-code", "strict-mcp-config", [], "Blocked because ZOVA's control-plane tools must stay connected."],
  ["codex", "model", [" "], "'Set model' needs a model."],
  ["codex", "review", [], "'Review working tree' doesn't work in one-shot runs of Codex."],
  ["constructor", "model", ["x"], "constructor has no action 'model'."],
])("refused: %s %s", (vendor, action, args, reason) => {
  // The first failing check gives the reason: " " is trimmed to nothing and counts as a missing
  // argument. "constructor" names an inherited property of objects, so the vendor id has to be
  // checked before the table is indexed.
  expect(resolveVendorAction(vendor, action, { mode: "one-shot", args })).toMatchObject({ supported: false, reason });
});
