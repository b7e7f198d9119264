/** "59m", then "1h 0m". */
export function elapsedAgentTime(since: string, now: number): string {
  const started = Date.parse(since);
  if (Number.isNaN(started)) return "—";
  // A start later than now gives 0m instead of a negative time; 90 minutes become "1h 30m".
  const minutes = Math.max(0, Math.floor((now - started) / 60_000));
  return minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`;
}
