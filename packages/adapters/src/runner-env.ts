import { randomUUID } from "node:crypto";
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { z } from "zod";

const SECRETS_FILE = "ZOVA_RUNNER_SECRETS_FILE";
const TOKENS = ["ZOVA_API_TOKEN", "ZOVA_OPERATOR_TOKEN", "ZOVA_AGENT_TOKEN", "ZOVA_RUNNER_LEASE_TOKEN"];

const RunnerSecrets = z.object({ agentToken: z.string().optional(), leaseToken: z.string().optional() });
type RunnerSecrets = z.infer<typeof RunnerSecrets>;

/** Secrets reach the runner through a file that it deletes, never through an environment that its agents could read. */
export function writeRunnerSecretsFile(dataDir: string, secrets: RunnerSecrets): string {
  const directory = join(dataDir, "runner-secrets");
  mkdirSync(directory, { recursive: true, mode: 0o700 });
  // A runner that never came to read its file left it behind.
  for (const stale of readdirSync(directory)) rmSync(join(directory, stale), { force: true });
  const path = join(directory, `${randomUUID()}.json`);
  writeFileSync(path, JSON.stringify(secrets), { flag: "wx", mode: 0o600 });
  return path;
}

/** Works once: the file is gone afterwards. */
export function readRunnerSecrets(env: NodeJS.ProcessEnv): RunnerSecrets {
  const path = env[SECRETS_FILE]?.trim();
  if (!path) return {};
  try {
    return RunnerSecrets.parse(JSON.parse(readFileSync(path, "utf8")));
  } finally {
    rmSync(path, { force: true });
  }
}

export function runnerEnvironment(options: {
  apiBase: string;
  host: string;
  dataDir: string;
  secretsFile: string;
  fullAuto: boolean;
  warmSessionPool: boolean;
  parentEnv: NodeJS.ProcessEnv;
}): NodeJS.ProcessEnv {
  const env: NodeJS.ProcessEnv = {
    ...options.parentEnv,
    ZOVA_API_BASE: options.apiBase,
    ZOVA_RUNNER_HOST: options.host,
    ZOVA_DATA_DIR: options.dataDir,
    [SECRETS_FILE]: options.secretsFile,
    ZOVA_FULL_AUTO: options.fullAuto ? "1" : "0",
    ZOVA_WARM_SESSION_POOL: options.warmSessionPool ? "1" : "0",
  };
  for (const token of TOKENS) delete env[token];
  return env;
}
