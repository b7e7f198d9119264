import { realpathSync, statSync } from "node:fs";

const entry = realpathSync(process.argv[1] ?? process.execPath);
const started = markOf(entry);

/** Which program this is, and whether its file is still the one that was started. */
export function runtimeIdentity() {
  const version = process.env.ZOVA_APP_VERSION;
  const now = markOf(entry);
  return {
    ...(version && { version }),
    bundlePath: entry,
    bundleState:
      now === undefined ? ("missing" as const) : now === started ? ("present" as const) : ("replaced" as const),
    versionSource: "app-environment" as const,
  };
}

function markOf(path: string): string | undefined {
  const stats = statSync(path, { throwIfNoEntry: false });
  return stats && `${stats.ino} ${stats.mtimeMs}`;
}
