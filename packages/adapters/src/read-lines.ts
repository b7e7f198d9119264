import type { Readable } from "node:stream";

/** Far more than any record of a tool, such as a picture that the agent read. */
const MOST_LENGTH = 32 * 1024 * 1024;

/**
 * What a tool prints, line by line, as fast as the caller takes it. Only "\n" ends a line: the texts in a record may
 * hold every other line break. A line that would fill the memory is left out.
 */
export async function* readLines(stream: Readable): AsyncGenerator<string> {
  let line = "";
  let isTooLong = false;
  for await (const part of stream.setEncoding("utf8")) {
    const pieces: string[] = part.split("\n");
    const rest = pieces.pop() ?? "";
    for (const piece of pieces) {
      if (!isTooLong) yield line + piece;
      line = "";
      isTooLong = false;
    }
    isTooLong ||= line.length + rest.length > MOST_LENGTH;
    line = isTooLong ? "" : line + rest;
  }
  if (line) yield line;
}
