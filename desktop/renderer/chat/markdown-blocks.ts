const DEFINITION = /^ {0,3}\[[^\]]{1,999}\]:/m;
const FENCE = /^ {0,3}(?:(`{3,})[^`]*|(~{3,}).*)$/;
const LIST_ITEM = /^(?:[-*+]|\d{1,9}[.)])(?:\s|$)/;

/** Shorter ones go together: each block costs as much as a page of text. */
const LEAST_LENGTH = 500;

/** Parts a text where a blank line surely ends a block: while it grows, only its last block is drawn anew. */
export function markdownBlocks(text: string): string[] {
  // A definition holds for the whole text.
  if (DEFINITION.test(text)) return [text];
  const blocks: string[][] = [[]];
  let fence: string | null = null;
  let afterBlank = false;
  let length = 0;
  for (const line of text.split("\n")) {
    if (length >= LEAST_LENGTH && afterBlank && !fence && /^\S/.test(line) && !LIST_ITEM.test(line)) {
      blocks.push([]);
      length = 0;
    }
    blocks.at(-1)!.push(line);
    length += line.length + 1;
    afterBlank = !line.trim();
    const marks = FENCE.exec(line);
    const mark = marks?.[1] ?? marks?.[2];
    if (!mark) continue;
    if (!fence) fence = mark;
    else if (line.trim() === mark && mark.startsWith(fence)) fence = null;
  }
  return blocks.map((lines) => lines.join("\n"));
}
