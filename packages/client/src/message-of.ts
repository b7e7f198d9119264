/** What can be said of an error in a sentence. Anything may be thrown, also what is no error. */
export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
