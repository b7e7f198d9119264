/*
 * Turns a vendor's quota report into a view with a chip, a sentence and a flag for holding back
 * work. describeLaneQuota settles the ready and unknown cases directly; for a limit it has resetOf
 * read the stated reset time, checks whether that has passed, and lets limitedWords or
 * exhaustedWords do the wording. Time and zone come in through QuotaClock, with the current moment
 * and the machine's zone as defaults.
 */
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";

type Quota = NonNullable<VendorReadiness["quota"]>;

/** When a vendor says that its limit ends. */
export type QuotaReset =
  { kind: "none" } | { kind: "unreadable"; raw: string } | { kind: "clock"; clock: string; iso: string };

export interface LaneQuotaView {
  state: "ready" | "unknown" | "limited" | "exhausted";
  reset: QuotaReset;
  /** The vendor's own reset time lies behind us, yet nothing has shown that it works again. */
  resetPassed: boolean;
  chip: string;
  sentence: string;
  tone: "idle" | "warn";
  /**
   * True only for an exhausted quota; a limited one just warns.
   */
  blocksDispatch: boolean;
}

export interface QuotaClock {
  timeZone?: string;
  now?: Date;
}

const KIND_WORDS = {
  usage_limit: "usage limit",
  rate_limit: "rate limit",
  overloaded: "vendor overload",
  billing: "billing limit",
} as const;

const RAW_LENGTH = 40;

export function resetOf(stated: string | undefined, { timeZone, now = new Date() }: QuotaClock = {}): QuotaReset {
  const text = stated?.trim();
  if (!text) return { kind: "none" };
  const instant = new Date(text);
  // Must come before toISOString below, which throws on an invalid date.
  if (Number.isNaN(instant.getTime())) {
    const line = text.replace(/[\r\n\t]+/g, " ");
    return { kind: "unreadable", raw: line.length > RAW_LENGTH ? `${line.slice(0, RAW_LENGTH)}…` : line };
  }
  const then = clockParts(instant, timeZone);
  // Both moments are split in the same zone, as two instants can share a day in one zone and not
  // in another.
  const today = clockParts(now, timeZone);
  const year = then.year === today.year ? "" : `, ${then.year}`;
  const sameDay = !year && then.day === today.day && then.month === today.month;
  // Seen on May 4, 2026 in UTC, a reset that day reads "17:05", one on the 9th "May 9 17:05", and
  // one next January "Jan 2, 2027 07:05".
  const clock = sameDay ? then.time : `${then.month} ${then.day}${year} ${then.time}`;
  return { kind: "clock", clock, iso: instant.toISOString() };
}

export function describeLaneQuota(quota: Quota | undefined, at: QuotaClock = {}): LaneQuotaView {
  const calm = { reset: { kind: "none" }, resetPassed: false, tone: "idle", blocksDispatch: false } as const;
  if (quota?.state === "ready") {
    return {
      ...calm,
      state: "ready",
      chip: "Ready · latest run succeeded",
      sentence: "The vendor completed a later run successfully; remaining quota is unknown.",
    };
  }
  // A limit without the time it was observed is treated as unknown, whatever its state.
  if (!quota?.observedAt) {
    return {
      ...calm,
      state: "unknown",
      chip: "Quota unknown",
      sentence:
        "Quota unknown — ZOVA observes a usage limit only when a vendor refuses a run, and never reads a remaining balance.",
    };
  }
  const reset = resetOf(quota.resetsAt, at);
  // Only a readable time can pass, and the comparison is strict: a reset at this very moment
  // hasn't passed yet.
  const resetPassed = reset.kind === "clock" && new Date(reset.iso) < (at.now ?? new Date());
  const view = { reset, resetPassed, tone: "warn" } as const;
  // A report without a kind is worded as a usage limit.
  const limit = KIND_WORDS[quota.kind ?? "usage_limit"];
  return quota.state === "limited"
    ? { ...view, state: "limited", blocksDispatch: false, ...limitedWords(limit, reset, resetPassed) }
    : { ...view, state: "exhausted", blocksDispatch: true, ...exhaustedWords(limit, reset, resetPassed) };
}

const UNCONFIRMED = "The stated reset time passed; recovery is not yet confirmed.";

function limitedWords(limit: string, reset: QuotaReset, passed: boolean) {
  // Tested before the clock case, because a passed reset is of kind "clock" too.
  if (passed) return { chip: "Limited · reset time passed", sentence: `Temporary ${limit}. ${UNCONFIRMED}` };
  if (reset.kind === "clock") {
    return {
      chip: `Limited · retry after ${reset.clock}`,
      sentence: `Temporary ${limit}. Retry after ${reset.clock}.`,
    };
  }
  return {
    chip: "Limited · retrying shortly",
    sentence: `Temporary ${limit}. Queued work will retry; the vendor's recovery time is unknown.`,
  };
}

function exhaustedWords(limit: string, reset: QuotaReset, passed: boolean) {
  // Capitalises the first letter, so "billing limit" opens the sentence as "Billing limit
  // reached."
  const lead = `${limit[0]!.toUpperCase()}${limit.slice(1)} reached.`;
  if (passed) return { chip: "Exhausted · reset time passed", sentence: `${lead} ${UNCONFIRMED}` };
  if (reset.kind === "clock") {
    return { chip: `Exhausted · resets ${reset.clock}`, sentence: `${lead} Resets at ${reset.clock}.` };
  }
  const why =
    reset.kind === "unreadable"
      ? `ZOVA could not read the reset time the vendor stated ("${reset.raw}"), so it cannot say when it comes back.`
      : "The vendor did not state a reset time, so ZOVA cannot say when it comes back.";
  return { chip: "Exhausted · reset unknown", sentence: `${lead} ${why}` };
}

function clockParts(instant: Date, timeZone?: string) {
  // Keyed by part type, so the order in which the locale writes the parts doesn't matter.
  const parts = Object.fromEntries(
    clockFormat(timeZone)
      .formatToParts(instant)
      .map(({ type, value }) => [type, value]),
  );
  return { year: parts.year, month: parts.month, day: parts.day, time: `${parts.hour}:${parts.minute}` };
}

function clockFormat(timeZone?: string): Intl.DateTimeFormat {
  // The h23 cycle makes midnight read 00 rather than 24.
  const options = {
    year: "numeric",
    month: "short",
    day: "numeric",
    hour: "2-digit",
    minute: "2-digit",
    hourCycle: "h23",
  } as const;
  try {
    // An unknown zone makes the constructor throw a RangeError, while an undefined one means the
    // machine's zone.
    return new Intl.DateTimeFormat("en", { ...options, timeZone });
  } catch {
    return new Intl.DateTimeFormat("en", options); // No such time zone.
  }
}
