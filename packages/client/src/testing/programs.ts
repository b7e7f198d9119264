import { existsSync } from "node:fs";
import { fileURLToPath } from "node:url";

const built = (file: string) => fileURLToPath(new URL(`../../../../desktop/dist/program/${file}`, import.meta.url));

/** What people start, for tests and benchmarks to start too. `npm start` and `npm test` build it. */
export const programs = {
  desktop: built("index.js"),
  runner: built("runner-entry.js"),
  agentTools: built("agent-tools.js"),
  brain: built("backend/dist/index.js"),
  /** The brain as the desktop starts it. */
  brainRuntime: built("backend/dist/runtime-entry.js"),
};

export const areBuilt = Object.values(programs).every(existsSync);
