/*
 * Runs adoptionRefusal against an app of version 1.0.0. The same 2.0.0 is accepted from
 * "app-environment" but refused from "app-bundle-plist", since a differing version counts only
 * when its source is a proven one.
 */
import { expect, test } from "vitest";
import { adoptionRefusal } from "./brain-adoption.ts";

test.each([
  [{}, undefined],
  [{ bundlePath: "/opt/zova.retired-4/index.js", bundleState: "moved" }, "retired bundle"],
  [{ bundleState: "missing" }, "bundle missing"],
  [{ bundleState: "present", version: "2.0.0", versionSource: "app-environment" }, undefined],
  [{ version: "2.0.0", versionSource: "app-bundle-plist" }, "version 2.0.0 differs from 1.0.0"],
  [{ version: "1.0.0", versionSource: "staged-cli-manifest" }, undefined],
])("a brain that says %j is refused for: %s", (runtime, reason) => {
  expect(adoptionRefusal(runtime, "1.0.0")).toBe(reason);
});
