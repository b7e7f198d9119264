const MOST_LENGTH = 30_000;
/** Quotes and lists within each other, all begun by one line. */
const DEEP = /^(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])[ \t])){30}/m;
const LONG_WORD = /\S{2000}/;
const MOST_MARKS = 2000;
const MOST_CELLS = 20_000;

/**
 * Whether text of an agent can be drawn as Markdown in no time. A few thousand characters can ask for millions of
 * table cells, or for more levels than the window can go down: they would stop it each time that the chat opens.
 */
export function isDrawable(text: string): boolean {
  if (text.length > MOST_LENGTH || DEEP.test(text) || LONG_WORD.test(text)) return false;
  if ((text.match(/[*_~]+/g)?.length ?? 0) > MOST_MARKS) return false;
  const lines = text.split("\n");
  // Every row of a table gets as many cells as its widest.
  const columns = Math.max(...lines.map((line) => line.split("|").length));
  return columns * lines.length <= MOST_CELLS;
}
