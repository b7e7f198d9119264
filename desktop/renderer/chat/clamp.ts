/** The trimmed text, cut to the limit with an ellipsis. */
export function clamp(text: string, limit: number): string {
  const trimmed = text.trim();
  return trimmed.length > limit ? `${trimmed.slice(0, Math.max(1, limit - 1))}…` : trimmed;
}
