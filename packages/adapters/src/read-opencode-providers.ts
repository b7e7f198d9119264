import { readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { parse } from "jsonc-parser";

/** What decides which models there are. The operator's servers, plugins and permissions stay outside of a job. */
const KEPT = ["provider", "model", "small_model", "enabled_providers", "disabled_providers"];

/** The models that the operator set up in OpenCode's own configuration. */
export function readOpencodeProviders(env: NodeJS.ProcessEnv): Record<string, unknown> {
  const dir = join(env.XDG_CONFIG_HOME || join(env.HOME || homedir(), ".config"), "opencode");
  const files = ["config.json", "opencode.json", "opencode.jsonc"].map((name) => readJsonc(join(dir, name)));
  const members = files.flatMap((file) => Object.entries(Object(file)));
  return Object.fromEntries(members.filter(([name]) => KEPT.includes(name)));
}

function readJsonc(path: string): unknown {
  try {
    return parse(readFileSync(path, "utf8"), [], { allowTrailingComma: true });
  } catch {
    return {};
  }
}
