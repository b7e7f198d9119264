const GOAL_LENGTH = 120;

/** The first line of what a brief wants done, for titles and notices. Empty when it names nothing. */
export function goalOf(brief: string): string {
  const [, goal = brief] = /GOAL:([\s\S]*)/.exec(brief) ?? [];
  return goal.trim().split("\n", 1)[0]?.trim().slice(0, GOAL_LENGTH) ?? "";
}
