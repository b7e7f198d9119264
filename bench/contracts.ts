/*
 * Times two pieces of contract code against built-ins that do comparable work: canonical JSON with
 * a digest, and schema parsing of a whole state. Both pairs go through typicalMilliseconds, whose
 * two medians become the value and its baseline. The inputs are built once as the module loads, so
 * making them is not part of the samples.
 */
import { createHash } from "node:crypto";
import { canonicalJson } from "@zova/contracts/base/canonical-json";
import { sha256HexUtf8 } from "@zova/contracts/base/sha256";
import { sampleRecords } from "@zova/contracts/sample-records";
import { type Measure, median, millisecondsOf } from "./measure.ts";

const ROUNDS = 100;

/** By turns, so that a busy machine slows the work and its baseline alike. */
async function typicalMilliseconds(work: () => unknown, baseline: () => unknown): Promise<[number, number]> {
  const samples: [number, number][] = [];
  // With ROUNDS at 100 this takes 200 pairs. The slice below keeps the last 100, so the first half
  // merely warms up the engine.
  for (let round = 0; round < 2 * ROUNDS; round++) {
    samples.push([await millisecondsOf(work), await millisecondsOf(baseline)]);
  }
  const warm = samples.slice(ROUNDS);
  return [median(warm.map(([time]) => time)), median(warm.map(([, time]) => time))];
}

/** A record of about 100 kB, with texts, numbers and nesting as in a chat's state. */
const largeRecord = {
  chunks: Array.from({ length: 400 }, (_, seq) => ({
    seq,
    kind: "activity",
    content: `Read contracts/chat/chat-${seq}.ts and found what it exports`,
    taskId: "task-1",
    timestamp: "2027-01-01T09:30:00.000Z",
    detail: { result: "x".repeat(60), args: null, truncated: false },
  })),
};

/** What a desktop with a long history reads at each poll. */
const desktopState = Object.entries({
  Chat: 1000,
  Task: 1000,
  DispatchJob: 200,
  ApprovalRecord: 100,
  VendorReadiness: 5,
  Fleet: 1,
}).flatMap(([name, count]) => Array.from({ length: count }, () => sampleRecords[name]!));

export async function measure(): Promise<Measure[]> {
  const [digest, nodeDigest] = await typicalMilliseconds(
    () => sha256HexUtf8(canonicalJson(largeRecord)),
    () => createHash("sha256").update(JSON.stringify(largeRecord)).digest("hex"),
  );
  // The state has 1000 + 1000 + 200 + 100 + 5 + 1 = 2306 entries. Those of one name are the same
  // object repeated, so neither side may change a record, or later samples would see other input.
  const [parse, copy] = await typicalMilliseconds(
    () => desktopState.map(({ schema, record }) => schema.parse(record)),
    () => desktopState.map(({ record }) => JSON.parse(JSON.stringify(record))),
  );
  return [
    {
      name: "Canonical JSON with digest, 100 kB record",
      value: digest,
      unit: "ms",
      baseline: { name: "JSON.stringify and Node's SHA-256", value: nodeDigest },
      most: 15,
    },
    {
      name: `Parse of a full desktop state (${desktopState.length} records)`,
      value: parse,
      unit: "ms",
      baseline: { name: "JSON.stringify and JSON.parse", value: copy },
      most: 1.5,
    },
  ];
}
