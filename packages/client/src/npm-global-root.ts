import { existsSync, readFileSync, realpathSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";

/** Where npm puts the agents' command-line tools. Read from its settings: asking npm itself takes half a second. */
export function npmGlobalRoot(env: NodeJS.ProcessEnv = process.env, home = homedir()): string | undefined {
  const prefix = env.npm_config_prefix ?? env.NPM_CONFIG_PREFIX ?? prefixOfNpmrc(home);
  if (prefix) return join(prefix.replace(/^(?:~|\$\{HOME\})(?=\/)/, home), "lib", "node_modules");
  const npm = env.PATH?.split(":")
    .map((directory) => join(directory, "npm"))
    .find((path) => existsSync(path));
  return npm && /^.*\/node_modules(?=\/npm\/)/.exec(realpathSync(npm))?.[0];
}

function prefixOfNpmrc(home: string): string | undefined {
  try {
    return /^\s*prefix\s*=\s*["']?(.+?)["']?\s*$/m.exec(readFileSync(join(home, ".npmrc"), "utf8"))?.[1];
  } catch {
    return undefined;
  }
}
