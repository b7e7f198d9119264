import { homedir } from "node:os";
import { npmGlobalRoot } from "@zova/client/npm-global-root";

const LAST = ["/usr/bin", "/bin", "/usr/sbin", "/sbin"];

/** A search path with the usual places of a developer's tools in front, each directory once. */
export function withDefaultPaths(path: string, home = homedir(), extra: readonly string[] = []): string {
  const first = [
    "/opt/homebrew/bin",
    "/opt/homebrew/sbin",
    "/usr/local/bin",
    `${home}/.local/bin`,
    `${home}/.local/share/mise/shims`,
    `${home}/.opencode/bin`,
    `${home}/bin`,
  ];
  const given = path.split(":").filter(Boolean);
  return [...new Set([...first, ...extra, ...given, ...LAST])].join(":");
}

/** A program started from a launcher gets hardly any search path, and its children would find no tools. */
export function fixSpawnPath(env: NodeJS.ProcessEnv = process.env, home = homedir()): void {
  env.PATH = withDefaultPaths(env.PATH ?? "", home);
  const prefix = /^(.+)\/lib\/node_modules\/*$/.exec(npmGlobalRoot(env, home) ?? "")?.[1];
  if (prefix) env.PATH = withDefaultPaths(env.PATH, home, [`${prefix}/bin`]);
}
