/** "59m", then "1h 0m". */
export function durationText(ms: number): string {
  // Rounds down, and shows a negative span as "0m".
  const minutes = Math.max(0, Math.floor(ms / 60_000));
  return minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`;
}

export function elapsedAgentTime(since: string, now: number): string {
  const started = Date.parse(since);
  // Date.parse gives NaN for unreadable text, which would otherwise end up in the words.
  return Number.isNaN(started) ? "—" : durationText(now - started);
}
