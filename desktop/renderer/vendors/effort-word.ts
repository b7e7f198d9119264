const EFFORT_WORDS = new Map([
  ["low", "Light"],
  ["medium", "Medium"],
  ["high", "High"],
  ["xhigh", "Extra High"],
  ["max", "Max"],
]);

/** How an effort level is called on screen. */
export function effortWord(effort: string): string {
  return EFFORT_WORDS.get(effort) ?? effort;
}
