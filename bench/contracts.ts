import { createHash } from "node:crypto";
import { canonicalJson } from "@zova/contracts/base/canonical-json";
import { sha256HexUtf8 } from "@zova/contracts/base/sha256";
import { sampleRecords } from "@zova/contracts/sample-records";
import { type Measure, median, millisecondsOf } from "./measure.ts";

async function typicalMilliseconds(work: () => unknown): Promise<number> {
  const samples: number[] = [];
  for (let i = 0; i < 400; i++) samples.push(await millisecondsOf(work));
  return median(samples.slice(200));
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

function parseAllSamples(): void {
  for (const { schema, record } of Object.values(sampleRecords)) schema.parse(record);
}

function copyAllSamples(): void {
  for (const { record } of Object.values(sampleRecords)) JSON.parse(JSON.stringify(record));
}

export async function measure(): Promise<Measure[]> {
  return [
    {
      name: "Canonical JSON with digest, 100 kB record",
      value: await typicalMilliseconds(() => sha256HexUtf8(canonicalJson(largeRecord))),
      unit: "ms",
      baseline: {
        name: "JSON.stringify and Node's SHA-256",
        value: await typicalMilliseconds(() => createHash("sha256").update(JSON.stringify(largeRecord)).digest("hex")),
      },
      most: 15,
    },
    {
      name: `Parse of one record of each kind (${Object.keys(sampleRecords).length})`,
      value: await typicalMilliseconds(parseAllSamples),
      unit: "ms",
      baseline: { name: "JSON.stringify and JSON.parse", value: await typicalMilliseconds(copyAllSamples) },
      most: 15,
    },
  ];
}
