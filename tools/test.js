/*
 * Runs the type check, Biome and Vitest one after another, then sums up from the JSON report that
 * Vitest leaves on disk.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { checkTypes, ensureChromium, root, run, setUp } from "./setup.js";

await setUp();
await ensureChromium();
await checkTypes();
await run("npx", ["biome", "check"], { failed: "Lint or format: `npm run format` mends most of it." });

const report = join(root, "node_modules/.zova-tests.json");
// Extra arguments go on to Vitest: `node tools/test.js setup` runs just the test files with
// "setup" in their path.
await run(
  "npx",
  ["vitest", "run", "--reporter=default", "--reporter=json", `--outputFile=${report}`, ...process.argv.slice(2)],
  {
    failed: "Some tests failed: their names are above.",
  },
);

/**
 * Must follow the awaited run, as Vitest writes the report when it ends.
 */
const { testResults, numPassedTests, numFailedTests, numPendingTests } = JSON.parse(readFileSync(report, "utf8"));
for (const file of testResults)
  for (const test of file.assertionResults) if (test.status !== "passed") console.log(`skipped: ${test.fullName}`);
console.log(`${numPassedTests} passed, ${numFailedTests} failed, ${numPendingTests} skipped`);
