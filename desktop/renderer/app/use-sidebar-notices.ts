/*
 * Turns the sidebar's notice and archive error from the store into at most two cards, the notice
 * first. The list is memoised on both texts' sources, so `createdAt` is the time of their last
 * change and not of the last render.
 */
import { useMemo } from "react";
import { RAIL_CARD_PRIORITY, type RailCardCandidate } from "../notices/arbitrate-card.ts";
import { useAppState } from "./use-app.ts";

/** What became of stopping and archiving chats. */
export function useSidebarNotices(): readonly RailCardCandidate[] {
  const notice = useAppState((state) => state.sidebarNotice);
  const archiveError = useAppState((state) => state.archiveError);
  return useMemo(() => {
    const cards: RailCardCandidate[] = [];
    const common = { createdAt: Date.now(), isValid: () => true, persistDismissal: false };
    if (notice) {
      cards.push({
        ...common,
        id: `cancel:${notice.text}`,
        priority: RAIL_CARD_PRIORITY.informational,
        content: notice.text,
      });
    }
    if (archiveError) {
      const priority = RAIL_CARD_PRIORITY.actionable;
      cards.push({ ...common, id: `archive:${archiveError}`, priority, role: "alert", content: archiveError });
    }
    return cards;
  }, [notice, archiveError]);
}
