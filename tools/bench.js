/*
 * Builds what the benchmarks need, runs each one in turn and prints a line per measurement. A
 * benchmark's process hands over its results as JSON on its output. The exit code is 1 when a
 * limit was missed or a benchmark failed.
 */
import { spawnSync } from "node:child_process";
import { readdirSync } from "node:fs";
import { basename, join } from "node:path";
import { checkTypes, ensureChromium, root, setUp } from "./setup.js";

await setUp();
await ensureChromium();
await checkTypes();

const only = process.argv[2];
const rooms = readdirSync(join(root, "bench"))
  .filter((file) => file.endsWith(".ts") && file !== "measure.ts")
  .map((file) => basename(file, ".ts"))
  .filter((room) => !only || room === only);

let slow = 0;
for (const room of rooms) {
  // A process of its own for each room, so that one's memory doesn't weigh on the next.
  const code = `import("./bench/dist/${room}.js").then(async (m) => { console.log(JSON.stringify(await m.measure())); process.exit(0); })`;
  const { stdout, status } = spawnSync(process.execPath, ["-e", code], {
    cwd: root,
    encoding: "utf8",
    stdio: ["ignore", "pipe", "inherit"],
  });
  if (status !== 0) {
    slow++;
    console.log(`${room}: did not finish`);
    continue;
  }
  // Only the last line is parsed, so a benchmark may print others before it.
  for (const line of JSON.parse(stdout.trim().split("\n").at(-1))) {
    // With a baseline the limit applies to the ratio: 30 against 20 is 1.5 and meets a limit of 2.
    // Without one it applies to the value.
    const ratio = line.baseline ? line.value / line.baseline.value : undefined;
    const met = line.most === undefined || (ratio ?? line.value) <= line.most;
    if (!met) slow++;
    console.log(
      [
        `${met ? "✓" : "✗"} ${room}: ${line.name}`,
        `${round(line.value)} ${line.unit}`,
        ratio && `${round(ratio)} × ${line.baseline.name} (${round(line.baseline.value)})`,
        line.most && `at most ${line.most}`,
      ]
        .filter(Boolean)
        .join(" · "),
    );
  }
}
process.exitCode = slow ? 1 : 0;

/**
 * Three significant digits: 1234.5 becomes 1230.
 */
function round(value) {
  return Number(value.toPrecision(3));
}
