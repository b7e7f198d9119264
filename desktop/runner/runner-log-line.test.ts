/*
 * Feeds lines to one formatter with its clock fixed at zero and compares what follows the time
 * prefix.
 */
import { expect, test } from "vitest";
import { createRunnerLineFormatter } from "./runner-log-line.ts";

test("lines that speak of a job name it and its vendor while it runs", () => {
  const format = createRunnerLineFormatter(() => new Date(0));
  const body = (line: string) => format(line).replace("1970-01-01T00:00:00.000Z [runner] ", "");
  const lines = [
    ["[runner] ready", "ready"],
    ["  ", "  "],
    ["opened for deadbeef", "job=deadbeef vendor=unknown · opened for deadbeef"],
    ["commit deadbeef made", "commit deadbeef made"],
    ["▶ codex · oneshot · job C1A2B3C4-77e0", "job=c1a2b3c4 vendor=codex · ▶ codex · oneshot · job C1A2B3C4-77e0"],
    ["wrote c1a2b3c4", "job=c1a2b3c4 vendor=codex · wrote c1a2b3c4"],
    ["■ job c1a2b3c4 → done", "job=c1a2b3c4 vendor=codex · ■ job c1a2b3c4 → done"],
    ["wrote c1a2b3c4", "wrote c1a2b3c4"],
  ] as const;
  // The order matters, since the formatter remembers: "wrote c1a2b3c4" is attributed between the
  // start and end lines, and left bare after the end, when the vendor has been forgotten.
  expect(lines.map(([line]) => body(line))).toEqual(lines.map(([, expected]) => expected));
  expect(format("one\ntwo")).toBe("1970-01-01T00:00:00.000Z [runner] one\n1970-01-01T00:00:00.000Z [runner] two");
});
