import { useMinute } from "./use-minute.ts";

const MINUTE_MS = 60_000;

/** "now", "5m", "2h", "3d"; a time that can't be read, or lies ahead, is now. */
export function formatAge(since: string, now: number): string {
  const minutes = Math.floor((now - Date.parse(since)) / MINUTE_MS);
  if (!(minutes >= 1)) return "now";
  if (minutes < 60) return `${minutes}m`;
  return minutes < 24 * 60 ? `${Math.floor(minutes / 60)}h` : `${Math.floor(minutes / (24 * 60))}d`;
}

/** Hours and minutes of the day, or null when the time can't be read. */
export function clockTime(time: string): string | null {
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return null;
  return date.toLocaleTimeString("en-GB", { hour: "2-digit", minute: "2-digit" });
}

/** An age that keeps up by itself, so that nothing around it is drawn again. */
export function Age({ since, sentence }: { since: string; sentence?: boolean }) {
  const age = formatAge(since, useMinute());
  if (!sentence) return age;
  return age === "now" ? "just now" : `${age} ago`;
}
