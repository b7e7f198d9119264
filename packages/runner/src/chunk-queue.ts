import type { ToolCallDetail } from "@zova/contracts/chat/stream-chunk";

export interface ChunkRecord {
  kind: "output.message" | "output" | "reasoning" | "activity" | "checkout.stage";
  content: string;
  detail?: ToolCallDetail;
}

const CHUNK_LENGTH = 32 * 1024;
const BATCH_CHUNKS = 200;
const BATCH_LENGTH = 256 * 1024;

/** Ends in a plain word, which can't be the start of a secret. */
const PLAIN_ENDING = /(?:^|\s)[\p{L}'’-]{0,20}[.!?:)]*$/u;
const WORD_LENGTH = 512;
const LAST_WORD = /\S+$/;

/**
 * What an agent did and the brain doesn't have yet, in as few chunks as possible. `clean` takes secrets out of a
 * text; a word that could be the start of one waits for its end, but no longer than it grows.
 */
export function createChunkQueue(clean: (text: string) => string) {
  const closed: ChunkRecord[] = [];
  let growing: ChunkRecord | undefined;
  /** Looked for in each delta: searching the whole text again and again takes most of the time. */
  let hasWords = false;
  let held: string | undefined;
  /** Blank text can't be a chunk, but without it the words around it would run together. */
  let blank = "";
  let length = 0;

  function close({ kind, content, detail }: ChunkRecord): void {
    const { args, result } = detail ?? {};
    const cleaned = { ...detail, ...(args && { args: clean(args) }), ...(result && { result: clean(result) }) };
    closed.push({ kind, content: clean(content), ...(detail && { detail: cleaned }) });
  }

  function closeText(): void {
    if (growing && hasWords) close(growing);
    else blank = growing?.content ?? blank;
    growing = undefined;
    hasWords = false;
  }

  function closeWholeWords(text: ChunkRecord): void {
    if (text.content === held || PLAIN_ENDING.test(text.content.slice(-64))) {
      closeText();
      return;
    }
    const word = LAST_WORD.exec(text.content.slice(-WORD_LENGTH))?.[0] ?? "";
    const whole = text.content.slice(0, text.content.length - word.length);
    if (whole.trim()) {
      close({ ...text, content: whole });
      growing = { kind: continuationOf(text), content: word };
    }
    held = growing?.content;
  }

  return {
    add(record: ChunkRecord): void {
      length += lengthOf(record);
      if (!isText(record)) {
        closeText();
        close(record);
        return;
      }
      if (growing && record.kind === continuationOf(growing)) {
        growing.content += record.content;
      } else {
        closeText();
        const goesOn = record.kind === "output";
        growing = { ...record, content: (goesOn ? blank : "") + record.content };
        blank = "";
      }
      hasWords ||= /\S/.test(record.content);
      if (growing.content.length >= CHUNK_LENGTH) closeWholeWords(growing);
    },
    /** `last`: nothing comes any more. */
    takeBatch(last: boolean): ChunkRecord[] {
      if (last) closeText();
      else if (growing) closeWholeWords(growing);
      const batch: ChunkRecord[] = [];
      for (let size = 0; closed[0] && batch.length < BATCH_CHUNKS && size < BATCH_LENGTH; ) {
        const next = closed.shift()!;
        size += lengthOf(next);
        batch.push(next);
      }
      length = closed.reduce((sum, record) => sum + lengthOf(record), growing?.content.length ?? 0);
      return batch;
    },
    isEmpty: () => closed.length === 0 && !hasWords,
    /** In characters. */
    length: () => length,
  };
}

/** What a tool was given and gave back is most of what it tells. */
function lengthOf({ content, detail }: ChunkRecord): number {
  return content.length + (detail?.args?.length ?? 0) + (detail?.result?.length ?? 0);
}

function isText({ kind }: ChunkRecord): boolean {
  return kind === "output.message" || kind === "output" || kind === "reasoning";
}

function continuationOf({ kind }: ChunkRecord): ChunkRecord["kind"] {
  return kind === "reasoning" ? "reasoning" : "output";
}
