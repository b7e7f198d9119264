/*
 * Runs `probeVendor` against small shell scripts that play the vendors' tools. Every test gets a
 * fresh folder for them, placed first on the PATH. The environment is passed whole, so keys in the
 * tester's own environment can't change a result.
 */
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { probeVendor } from "./probe-vendor.ts";

let bin: string;
beforeEach(() => {
  bin = mkdtempSync(join(tmpdir(), "zova-bin-"));
});
afterEach(() => rmSync(bin, { recursive: true }));

/**
 * The script gives the version for `--version` and runs `answer` for anything else, so one file
 * serves both questions of the probe.
 */
function install(name: string, version: string, answer: string): void {
  const path = join(bin, name);
  writeFileSync(path, `#!/bin/sh\nif [ "$1" = --version ]; then echo "${version}"; exit 0; fi\n${answer}\n`);
  chmodSync(path, 0o755);
}

it.each([
  ["claude-code", "claude", `echo '{"loggedIn":true,"authMethod":"api_key"}'`, "authenticated", "api-key"],
  ["claude-code", "claude", `echo '{"loggedIn":false}'; exit 1`, "signed-out", undefined],
  ["claude-code", "claude", `echo "unknown command"; exit 1`, "unknown", undefined],
  ["codex", "codex", `echo "Not logged in" >&2; exit 1`, "signed-out", undefined],
  ["codex", "codex", `echo "Logged in using ChatGPT" >&2`, "authenticated", "vendor-login"],
  ["opencode", "opencode", `echo "0 credentials"`, "provider-unconfigured", undefined],
  ["cursor", "cursor-agent", `echo "Not logged in"`, "signed-out", undefined],
] as const)("%s: %s says %s", async (vendor, tool, answer, authState, credentialMethod) => {
  // The words after the number show that the version is cut out of the text: `2.1.0` is expected.
  install(tool, "2.1.0 (tool)", answer);
  // With HOME in the temporary folder, the tester's own configuration stays out of the result.
  const row = await probeVendor(vendor, { PATH: `${bin}:/usr/bin:/bin`, HOME: bin });
  expect(row).toMatchObject({
    installed: true,
    authState,
    cliVersion: "2.1.0",
    authenticated: authState === "authenticated",
  });
  // Checked for every row, since a vendor that isn't signed in must have no method.
  expect(row.credentialMethod).toBe(credentialMethod);
});

it("counts a provider that OpenCode's own configuration holds", async () => {
  install("opencode", "1.0.0", `echo "0 credentials"`);
  mkdirSync(join(bin, ".config", "opencode"), { recursive: true });
  // The comment and the trailing commas are deliberate: `JSON.parse` would refuse them, and the
  // probe must still find the provider. Without this file the same answer means
  // `provider-unconfigured`, as in the table above.
  writeFileSync(join(bin, ".config", "opencode", "opencode.jsonc"), `{ "provider": { "mine": {}, }, } // mine`);
  const row = await probeVendor("opencode", { PATH: `${bin}:/usr/bin:/bin`, HOME: bin });
  expect(row).toMatchObject({ authenticated: true, credentialMethod: "custom-provider" });
});

it("takes no other program of the same name for the vendor's", async () => {
  // It exits with 0, so only the missing version number gives it away.
  install("agent", "usage: agent <command>", "exit 0");
  expect(await probeVendor("cursor", { PATH: `${bin}:/usr/bin:/bin` })).toMatchObject({ installed: false });
});
