import type { ReactNode } from "react";

/** A notice that would like the window's one notice slot. */
export interface RailCardCandidate {
  /** The same notice of another source has the same id. */
  id: string;
  priority: RailCardPriority;
  /** In milliseconds; among equals the newest shows. */
  createdAt: number;
  isValid(now: number): boolean;
  content: ReactNode;
  className?: string;
  /** "status" when absent. */
  role?: string;
  dismissed?: boolean;
  /** False: a dismissal holds only while the notice stays. */
  persistDismissal?: boolean;
}

/** Blocking notices can't be dismissed. */
export const RAIL_CARD_PRIORITY = { blocking: 3, actionable: 2, informational: 1 } as const;
export type RailCardPriority = (typeof RAIL_CARD_PRIORITY)[keyof typeof RAIL_CARD_PRIORITY];

export interface RailCardSource {
  id: string;
  /** Made to hold the card; another source shows it only where no host is. */
  host: boolean;
  hidden: boolean;
  candidates: readonly RailCardCandidate[];
}

export function arbitrateCard(candidates: readonly RailCardCandidate[], now: number): RailCardCandidate | undefined {
  return candidates
    .filter((one) => !one.dismissed && one.isValid(now))
    .reduce<RailCardCandidate | undefined>((best, one) => (best && !outranks(one, best) ? best : one), undefined);
}

/** The source that draws the card for all. */
export function renderingSource(sources: readonly RailCardSource[]): RailCardSource | undefined {
  const visible = sources.filter((source) => !source.hidden);
  return visible.find((source) => source.host) ?? visible[0];
}

/** All notices, one for each id: a panel's own, richer one replaces the host's. */
export function offeredCards(sources: readonly RailCardSource[]): RailCardCandidate[] {
  const hostsFirst = [...sources.filter((source) => source.host), ...sources.filter((source) => !source.host)];
  return [...new Map(hostsFirst.flatMap((source) => source.candidates).map((one) => [one.id, one])).values()];
}

function outranks(a: RailCardCandidate, b: RailCardCandidate): boolean {
  return a.priority > b.priority || (a.priority === b.priority && a.createdAt > b.createdAt);
}
