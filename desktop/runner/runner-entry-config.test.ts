/*
 * Checks the runner's configuration from both ends: the adapter that writes the secrets file and
 * builds the environment, and the reader that takes them in. The tests use real files in a
 * temporary directory made anew for each, and the helper supplies valid defaults, so a refused
 * case differs in one value.
 */
import { existsSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { runnerEnvironment, writeRunnerSecretsFile } from "@zova/adapters/runner-env";
import { afterEach, beforeEach, expect, test } from "vitest";
import { readDesktopRunnerConfig } from "./runner-entry-config.ts";

let dataDir: string;
beforeEach(() => {
  dataDir = mkdtempSync(join(tmpdir(), "zova-config-"));
});
afterEach(() => rmSync(dataDir, { recursive: true }));

function environment({ apiBase = "http://127.0.0.1:4000", host = "desktop-a", leaseToken = "l".repeat(32) }) {
  const secretsFile = writeRunnerSecretsFile(dataDir, { agentToken: "agent", leaseToken });
  // The tokens sit in the parent's environment on purpose, so the first test can show that they
  // are not handed on.
  const parentEnv = { ZOVA_OPERATOR_TOKEN: "operator", ZOVA_AGENT_TOKEN: "agent", PATH: "/bin" };
  const env = runnerEnvironment({
    apiBase,
    host,
    dataDir,
    secretsFile,
    fullAuto: false,
    warmSessionPool: false,
    parentEnv,
  });
  return { env, secretsFile };
}

test("a runner gets its tokens from a file that is gone afterwards, none from its environment", () => {
  // The trailing slash disappears because the reader answers the URL's origin.
  const { env, secretsFile } = environment({ apiBase: "http://127.0.0.1:4000/" });
  expect(Object.values(env)).not.toContain("operator");
  expect(Object.values(env)).not.toContain("agent");
  expect(readDesktopRunnerConfig(env)).toEqual({
    apiBase: "http://127.0.0.1:4000",
    host: "desktop-a",
    agentToken: "agent",
    leaseToken: "l".repeat(32),
  });
  expect(existsSync(secretsFile)).toBe(false);
});

// The length cases are one step outside the limits: 201 characters against 200, and 31 against 32.
test.each([
  [{ apiBase: " " }, "ZOVA_API_BASE is required"],
  [{ apiBase: "brain" }, "must be a valid loopback URL"],
  [{ apiBase: "https://example.com" }, "must use http(s) on loopback"],
  [{ apiBase: "http://localhost:4000/api" }, "must be a bare origin"],
  [{ host: "h".repeat(201) }, "at most 200 characters"],
  [{ leaseToken: "l".repeat(31) }, "must contain 32–512 characters"],
])("refuses %j", (change, reason) => {
  expect(() => readDesktopRunnerConfig(environment(change).env)).toThrow(reason);
});
