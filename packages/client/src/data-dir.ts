import { homedir } from "node:os";
import { join, resolve } from "node:path";

/** Where ZOVA keeps everything unless `ZOVA_DATA_DIR` names another place. */
export function defaultDataDir(env: NodeJS.ProcessEnv = process.env): string {
  const named = env.ZOVA_DATA_DIR?.trim();
  if (named) return resolve(named);
  return join(env.XDG_CONFIG_HOME || join(homedir(), ".config"), "zova");
}

/** Only files that can be rebuilt from the database lie here. */
export function graphDir(dataDir: string): string {
  return join(dataDir, "graph");
}
