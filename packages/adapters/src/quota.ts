import type { AgentOutcome } from "./agent-session.ts";

type Quota = NonNullable<AgentOutcome["quota"]>;

/** What a refusal of a vendor's service says about its limits; undefined when it is about something else. */
export function quotaOf(status: number | null | undefined, message: string, resetsAt = statedReset(message)) {
  if (/credit balance|billing|insufficient_quota|spend limit/i.test(message) || status === 402) {
    return quota("exhausted", "billing", resetsAt);
  }
  if (/usage limit|limit reached|(?:hit|reached) your (?:\w+ )*limit/i.test(message)) {
    return quota("exhausted", "usage_limit", resetsAt);
  }
  if (status === 429 || /rate.?limit|too many requests/i.test(message)) return quota("limited", "rate_limit", resetsAt);
  if (status === 529 || status === 503 || /overloaded/i.test(message)) return quota("limited", "overloaded", resetsAt);
  return undefined;
}

export function quota(state: Quota["state"], kind: Quota["kind"], resetsAt?: string): Quota {
  return { state, kind, observedAt: new Date().toISOString(), ...(resetsAt && { resetsAt }) };
}

export const fromSeconds = (seconds: number | null | undefined) =>
  seconds ? new Date(seconds * 1000).toISOString() : undefined;

/** In the vendor's own words, which may be no readable time: "resets 3pm (Europe/Berlin)". */
function statedReset(message: string): string | undefined {
  return /\b(?:resets?|try again) (?:at |on )?([^.·|\n]*\d[^.·|\n]*)/i.exec(message)?.[1]?.trim();
}
