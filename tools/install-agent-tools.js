// Installs the agent tools that the tests drive, outside the repository (about 1 GB). `npm test` uses them where it finds them.
import { spawnSync } from "node:child_process";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";

const versions = JSON.parse(readFileSync(new URL("./agent-tools.json", import.meta.url), "utf8"));
const dir = join(process.env.XDG_CACHE_HOME ?? join(homedir(), ".cache"), "zova-agent-tools");

mkdirSync(dir, { recursive: true });
writeFileSync(join(dir, "package.json"), JSON.stringify({ private: true, dependencies: versions }, null, 2));
const { status } = spawnSync("npm", ["install", "--loglevel=error", "--no-audit", "--no-fund"], {
  cwd: dir,
  stdio: "inherit",
});
process.exit(status ?? 1);
