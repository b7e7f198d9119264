/**
 * Reads the counts that a gate's tag binds, such as "codex=2,claude-code=1". What can't be read is left out, so whoever
 * carries out a gate must write the counts again and compare them with the tag.
 */
export function parseCanonicalCounts(text: string): Map<string, number> {
  const counts = new Map<string, number>();
  for (const pair of text.split(",")) {
    const [key, value] = pair.split("=");
    const count = Number(value);
    if (key && value && Number.isFinite(count)) counts.set(key, count);
  }
  return counts;
}
