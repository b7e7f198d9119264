/*
 * Keeps a registry, shared by the whole module, of the notices that each mounted card offers, and
 * lets one of those cards draw the winner. A card registers itself in a layout effect, which
 * publishes a new snapshot; every mounted card then renders again from that snapshot and works out
 * for itself whether it is the one to draw. Dismissals live in component state and, unless the
 * notice opts out, in session storage as well.
 */
import { useEffect, useId, useLayoutEffect, useReducer, useState, useSyncExternalStore } from "react";
import { cn } from "../controls/cn.ts";
import { IconClose } from "../controls/icons.tsx";
import { forSession, readStoredJson, writeStored } from "../storage.ts";
import {
  arbitrateCard,
  offeredCards,
  RAIL_CARD_PRIORITY,
  type RailCardCandidate,
  type RailCardSource,
  renderingSource,
} from "./arbitrate-card.ts";
import "./rail-card.css";

const DISMISSED_KEY = "zova.rail-card.dismissed.v1";

// Every mounted rail card offers its notices here; one of them draws the winner of all.
const sources = new Map<string, RailCardSource>();
const listeners = new Set<() => void>();
/**
 * The snapshot is replaced only in `publish`. An array built on each read would look like a change
 * to `useSyncExternalStore` every time and render without end.
 */
let published: readonly RailCardSource[] = [];

function publish(): void {
  published = [...sources.values()];
  for (const notify of listeners) notify();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export interface RailCardProps {
  candidates: readonly RailCardCandidate[];
  host?: boolean;
  hidden?: boolean;
  /** Only a mark that there is a notice, for a folded sidebar. */
  compact?: boolean;
  onExpand?: () => void;
}

/** The window's one notice slot. */
export function RailCard({ candidates, host = false, hidden = false, compact, onExpand }: RailCardProps) {
  const id = useId();
  const all = useSyncExternalStore(subscribe, () => published);
  const [dismissedHere, setDismissedHere] = useState<readonly string[]>([]);

  // The effect depends on the identity of `candidates`, so a parent that builds a new array on
  // each render registers again each time.
  useLayoutEffect(() => {
    sources.set(id, { id, host, hidden, candidates });
    publish();
    return () => {
      sources.delete(id);
      publish();
    };
  }, [id, host, hidden, candidates]);

  const offered = offeredCards(all);

  // A notice that comes back after it had gone is a new one.
  const stillOffered = dismissedHere.filter((one) => offered.some((card) => card.id === one));
  // Setting state while rendering makes React start this render over. The length check ends that,
  // because the second pass finds nothing more to drop.
  if (stillOffered.length < dismissedHere.length) setDismissedHere(stillOffered);

  const choose = () => {
    const dismissedBefore = readDismissals();
    return arbitrateCard(
      offered.map((one) => ({ ...one, dismissed: isDismissed(one, dismissedHere, dismissedBefore) })),
      Date.now(),
    );
  };
  const card = renderingSource(all)?.id === id ? choose() : undefined;
  // Each tick chooses again and compares ids, so a notice that has just expired gives way without
  // any new props.
  useClock(offered.length > 0, () => renderingSource(all)?.id === id && choose()?.id !== card?.id);
  if (!card) return null;

  if (compact) {
    return (
      <button
        type="button"
        className="rail-card-mark"
        aria-label="Expand sidebar to view notice"
        title="View notice"
        data-notice={card.id}
        onClick={onExpand}
      >
        !
      </button>
    );
  }
  const dismiss = () => {
    // The state is what draws the card anew; writing to storage alone would leave the notice on
    // screen.
    setDismissedHere([...dismissedHere, card.id]);
    if (card.persistDismissal === false) return;
    writeStored(DISMISSED_KEY, JSON.stringify([...new Set([...readDismissals(), card.id])]), forSession);
  };
  return (
    <div className={cn("rail-card glass-surface", card.className)} role={card.role ?? "status"} data-notice={card.id}>
      <div className="rail-card-content">{card.content}</div>
      {card.priority !== RAIL_CARD_PRIORITY.blocking && (
        <button type="button" className="rail-card-dismiss" aria-label="Dismiss notice" onClick={dismiss}>
          <IconClose size={13} />
        </button>
      )}
    </div>
  );
}

function isDismissed(card: RailCardCandidate, here: readonly string[], before: readonly string[]): boolean {
  // This test comes first, so neither a `dismissed` flag nor a stored id can hide a blocking
  // notice.
  if (card.priority === RAIL_CARD_PRIORITY.blocking) return false;
  return (
    card.dismissed === true || here.includes(card.id) || (card.persistDismissal !== false && before.includes(card.id))
  );
}

function readDismissals(): string[] {
  const ids = readStoredJson(DISMISSED_KEY, forSession);
  return Array.isArray(ids) ? ids.filter((id) => typeof id === "string") : [];
}

/** Notices come and go with the clock: draws anew in the second in which that changes something. */
function useClock(active: boolean, hasChanged: () => boolean): void {
  const [, render] = useReducer((ticks: number) => ticks + 1, 0);
  // Without a dependency list the timer is set anew after every render, so `hasChanged` sees the
  // values of the latest one.
  useEffect(() => {
    if (!active) return;
    const timer = setInterval(() => hasChanged() && render(), 1000);
    return () => clearInterval(timer);
  });
}
