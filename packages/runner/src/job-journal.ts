import type { AgentRecord } from "@zova/adapters/agent-session";
import { resultDetail, toolLine } from "@zova/adapters/tool-call";
import type { ZovaApiClient } from "@zova/client/api-client";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { ChunkRecord } from "./chunk-queue.ts";
import { consoleText } from "./console-text.ts";
import { createProgress } from "./progress.ts";
import { createStreamWriter } from "./stream-writer.ts";

interface JournalOptions {
  client: ZovaApiClient;
  job: DispatchJob;
  ask<Answer>(call: () => Promise<Answer>): Promise<Answer>;
  clean(text: string): string;
  /** The brain doesn't take this job's records any more. */
  onRefused(): void;
}

/** Writes down what an agent does: in the job's stream, in the terminal that shows it, and what it is at right now. */
export function createJournal({ client, job, ask, clean, onRefused }: JournalOptions) {
  const stream = createStreamWriter({ store, clean, onRefused });
  const progress = createProgress((news) => client.reportJobProgress(job.id, news));
  /** Tools at work, which a reader would else see at work for ever. */
  const openCalls = new Set<string>();

  function store(batch: number, records: ChunkRecord[]): Promise<unknown> {
    const chunks = records.map((record) => ({ ...record, laneId: job.vendor }));
    const frame = { seq: batch, data: consoleText(records) };
    return Promise.all([
      ask(() => client.appendStreamChunks(job.id, { batch, chunks })),
      // A lost frame leaves a gap in the terminal; the stream has all of it.
      client.appendTerminalFrames(job.id, { frames: [frame] }).catch(() => {}),
    ]);
  }

  function note(record: AgentRecord | ChunkRecord): Promise<void> | undefined {
    if (record.kind === "model" || record.kind === "usage") return undefined;
    if (record.kind === "session") return void progress.tell({ vendorSessionId: record.sessionId });
    if (record.kind === "activity") {
      progress.tell({ currentActivity: clean(record.content).slice(0, 200) });
      followCall(record.content);
    }
    return stream.write(record);
  }

  function followCall(line: string): void {
    const [, tool = "", phase] = /^(.+) (started|completed|failed|denied)$/.exec(line) ?? [];
    if (phase === "started") openCalls.add(tool);
    else openCalls.delete(tool);
  }

  return {
    /** Answers a promise when the agent has to wait for the brain. */
    note,
    /** Answers when everything is written down. */
    async end(): Promise<void> {
      for (const tool of openCalls)
        void note(toolLine(tool, "failed", resultDetail("The agent ended before this did.")));
      await stream.end();
      await progress.end();
    },
  };
}
