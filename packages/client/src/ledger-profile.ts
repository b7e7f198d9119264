import { existsSync, mkdirSync, readFileSync } from "node:fs";
import { isAbsolute, join } from "node:path";

/**
 * Where ZOVA's data lies: `ledger-profile.json` in its usual directory may name another one, for instance on a larger
 * disk. Programs started from a desktop's menu know no environment variables.
 */
export function resolveLedgerProfile(usualDir: string): { dataDir: string; note?: string } {
  const path = join(usualDir, "ledger-profile.json");
  if (!existsSync(path)) return { dataDir: usualDir };
  const dataDir = readDataDir(path);
  // Going on in the usual place would look as if everything were lost.
  if (!dataDir) throw new Error(`${path} must say {"dataDir": "/an/absolute/path"}. Correct it or remove it.`);
  mkdirSync(dataDir, { recursive: true, mode: 0o700 });
  return { dataDir, note: `The data lies in ${dataDir}, as ${path} says.` };
}

function readDataDir(path: string): string | undefined {
  try {
    const { dataDir } = JSON.parse(readFileSync(path, "utf8"));
    return typeof dataDir === "string" && isAbsolute(dataDir) ? dataDir : undefined;
  } catch {
    return undefined;
  }
}
