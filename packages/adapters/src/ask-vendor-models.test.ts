/*
 * Asks each tool that is installed, with a home of its own, and checks that its answer holds a
 * model of the expected shape; where a tool is absent its case is skipped.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { dirname, join } from "node:path";
import { describe, expect, test } from "vitest";
import { askVendorModels } from "./ask-vendor-models.ts";
import { agentTool } from "./testing/agent-tool.ts";
import { environmentFor } from "./testing/environment-for.ts";

describe.concurrent.each([
  ["claude-code", "claude", { id: "sonnet" }],
  ["codex", "codex", { defaultEffort: expect.any(String) }],
  ["opencode", "opencode", { id: "scripted/m1" }],
] as const)("%s", (vendor, tool, model) => {
  test.runIf(agentTool(tool))("names its models", async () => {
    const home = mkdtempSync(join(dirname(agentTool(tool)!), "zova-models-"));
    const env = environmentFor(tool, 1, home);
    const answer = await askVendorModels(vendor, env);
    rmSync(home, { recursive: true, force: true, maxRetries: 5 });
    expect(answer?.models).toContainEqual(expect.objectContaining(model));
    if (vendor !== "opencode") expect(answer?.defaultModel).toEqual(expect.any(String));
  });
});

// The failed start is swallowed by askAgentTool, whose output then ends without a line. The empty
// model list that follows becomes undefined, not a rejection.
test("a tool that isn't there has nothing to say", async () => {
  expect(await askVendorModels("codex", { PATH: "/nowhere" })).toBeUndefined();
});
