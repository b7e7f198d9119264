import type { ChunkRecord } from "./chunk-queue.ts";

const DIM = "\x1b[2m";
const BOLD = "\x1b[1m";
const PLAIN = "\x1b[0m";

/** What a job did, for a person who watches its terminal. The texts hold no terminal codes: agents can't play tricks with them. */
export function consoleText(chunks: readonly ChunkRecord[]): string {
  return chunks.map(textOf).join("").replace(/\r?\n/g, "\r\n");
}

function textOf({ kind, content, detail }: ChunkRecord): string {
  switch (kind) {
    case "output.message":
      return `\n\n${content}`;
    case "output":
      return content;
    case "reasoning":
      return `${DIM}${content}${PLAIN}`;
    case "activity": {
      const shown = [detail?.args, detail?.result].filter(Boolean).map((text) => `\n${DIM}${text}${PLAIN}`);
      return `\n${BOLD}● ${content}${PLAIN}${shown.join("")}\n`;
    }
    case "checkout.stage":
      return "";
  }
}
