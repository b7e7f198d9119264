import type { AgentJob } from "../agent-session.ts";
import type { Launch } from "../launch.ts";

/** Tries the crew without an account. "wait 5" in the brief takes that many seconds, "fail" ends without success. */
const PROGRAM = `
const brief = require("node:fs").readFileSync(0, "utf8").trim();
const [, seconds = 0] = /\\bwait (\\d+)/.exec(brief) ?? [];
console.log("The fake agent began: " + brief.split("\\n")[0].slice(0, 200));
setTimeout(() => {
  if (/\\bfail\\b/.test(brief)) {
    console.error("The fake agent failed, as its brief says.");
    process.exitCode = 1;
  } else console.log("The fake agent is done.");
}, seconds * 1000);
`;

export function compileFake({ prompt, env }: AgentJob): Launch {
  if (env.ZOVA_FAKE_VENDOR !== "1") throw new Error("The fake agent runs only with ZOVA_FAKE_VENDOR=1.");
  return {
    file: process.execPath,
    args: ["-e", PROGRAM],
    env: { PATH: env.PATH ?? "" },
    stdin: prompt,
    files: [],
  };
}
