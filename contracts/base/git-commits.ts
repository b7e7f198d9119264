const shortestPrefix = 7;

/** Commit ids name one commit when they are equal or one abbreviates the other. */
export function gitCommitsMatch(a: string | null | undefined, b: string | null | undefined): boolean {
  if (!a || !b || a.length < shortestPrefix || b.length < shortestPrefix) return false;
  return a.startsWith(b) || b.startsWith(a);
}
