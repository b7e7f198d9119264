/*
 * Keeps a fixed set of harness configs, parsed when the module loads, so an invalid entry fails at
 * startup.
 */
import { HarnessConfig } from "@zova/contracts/workflow/harness";
import { refuse } from "../http/refusal.ts";

/** The ways of working that come with ZOVA. */
const harnesses = new Map<string, HarnessConfig>([
  [
    "review",
    HarnessConfig.parse({
      description: "Reads another agent's change and reports on it. Writes nothing.",
      profileOverlay: { sandbox: "read-only", permissionMode: "strict", readOnlyShell: true },
    }),
  ],
]);

export function getHarness(key: string): HarnessConfig {
  // Never answers undefined, which lets enqueueJob use it as a check.
  return harnesses.get(key) ?? refuse(404, "harness.not_found", `There is no harness named ${key}.`);
}
