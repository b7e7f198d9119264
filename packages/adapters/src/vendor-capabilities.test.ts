/*
 * Pins down which arguments are stripped as guarded flags and how a model id is judged for a
 * vendor. The model cases are grouped by outcome: accepted, accepted with a warning, refused, and
 * known only through the vendor's own report.
 */
import { describe, expect, test } from "vitest";
import { sanitizeGuardedArgs, validateModelForVendor } from "./vendor-capabilities.ts";

test("guarded flags leave the arguments", () => {
  // `--yolower` merely starts like a guarded flag and has to survive, while the `=x` form has to
  // go.
  const args = ["--strict-mcp-config", "--yolo", "--yolower", "--strict-mcp-config=x"];
  expect(sanitizeGuardedArgs(args)).toEqual({
    args: ["--yolo", "--yolower"],
    removed: ["--strict-mcp-config", "--strict-mcp-config=x"],
  });
  // Interactive mode adds `--yolo` to what is removed. The allowance spares only the bare strict
  // flag at index 0, so the `=x` form at index 3 is still taken out.
  const options = { interactive: true, allowLeadingCompilerOwnedStrictMcpConfig: true };
  expect(sanitizeGuardedArgs(args, options).args).toEqual(["--strict-mcp-config", "--yolower"]);
});

describe("a model is", () => {
  test.each([
    ["claude-code", " zova/default "],
    ["nobody", "anything"],
    ["opencode", "opencode/beam-free"],
  ])("accepted: %s %s", (vendor, model) => expect(validateModelForVendor(vendor, model)).toEqual({ ok: true }));

  // `opencode/a/b-free` has a second slash, so it isn't treated as an untried free model and gets
  // only the warning.
  test.each([
    ["codex", "gpt-new", "'gpt-new' is not a known Codex model; passing it through unverified"],
    [
      "opencode",
      "opencode/a/b-free",
      expect.stringContaining("ZOVA verifies only the 'provider/model' form for OpenCode"),
    ],
  ])("accepted with a warning: %s %s", (vendor, model, warning) =>
    expect(validateModelForVendor(vendor, model)).toEqual({ ok: true, warning }),
  );

  // `--yolo=1` also starts with a dash, so its reason shows that the guarded check runs before the
  // general flag check.
  test.each([
    ["codex", "  ", "model must not be empty"],
    ["codex", "--yolo=1", "model is a guarded value and cannot be passed to the vendor"],
    ["nobody", "--other", "model must not look like a flag"],
    [
      "opencode",
      "opencode/new-free",
      "This free model is not qualified for governed runs (see the OpenCode catalogue).",
    ],
    ["opencode", "plain", "'plain' is not a valid OpenCode model id: expected 'provider/model'"],
    ["opencode", "a/../b", "'a/../b' is not a valid OpenCode model id: expected 'provider/model'"],
    ["fake", "x", expect.stringMatching(/^'x' is not a known Fake Vendor \(dev\/test\) model \(known: .+, .+\)$/)],
  ])("refused: %s %s", (vendor, model, reason) =>
    expect(validateModelForVendor(vendor, model)).toEqual({ ok: false, reason }),
  );

  test("known when the vendor reported it", () => {
    expect(validateModelForVendor("codex", "gpt-new", { discoveredIds: new Set(["gpt-new"]) })).toEqual({ ok: true });
  });
});
