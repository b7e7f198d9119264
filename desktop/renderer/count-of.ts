/** "1 agent", "2 agents". */
export function countOf(count: number, noun: string): string {
  // Only 1 goes without the s, so 0 gives "0 agents".
  return `${count} ${noun}${count === 1 ? "" : "s"}`;
}
