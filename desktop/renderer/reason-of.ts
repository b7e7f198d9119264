/** Why something failed, in the words that came with it, or in our own. */
export function reasonOf(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback;
}
