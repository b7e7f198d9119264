/*
 * Offers the sidebar up to three cards: a cancel notice, an archive error and a provider that
 * isn't ready. Each has a hook of its own that answers null when there is nothing to tell, and
 * `useSidebarNotices` drops the nulls. The cards are memoised on the state they come from, so a
 * render for another reason passes on the same objects with the same `createdAt`.
 */
import { orchestratorReadinessIssue } from "@zova/contracts/vendors/orchestrator-readiness";
import { useMemo } from "react";
import { Button } from "../controls/button.tsx";
import { RAIL_CARD_PRIORITY, type RailCardCandidate } from "../notices/arbitrate-card.ts";
import { ProviderReadinessNotice } from "../vendors/provider-readiness-notice.tsx";
import { crewOf } from "./crew-actions.ts";
import { navigate, panelTabId } from "./navigation.ts";
import { useApp, useAppState } from "./use-app.ts";

const CREW_TAB = panelTabId("crew");

/** What became of stopping and archiving chats, and why no chat could go on. */
export function useSidebarNotices(): readonly RailCardCandidate[] {
  const cancelled = useCancelCard();
  const archive = useArchiveCard();
  const provider = useProviderCard();
  // Only null is filtered out, so a card hook must not answer undefined for "no card".
  return useMemo(() => [cancelled, archive, provider].filter((card) => card !== null), [cancelled, archive, provider]);
}

function useCancelCard(): RailCardCandidate | null {
  const notice = useAppState((state) => state.sidebarNotice);
  return useMemo(
    () =>
      notice && {
        ...offeredNow(`cancel:${notice.text}`),
        priority: RAIL_CARD_PRIORITY.informational,
        className: "chat-cancel-notice",
        persistDismissal: false,
        content: notice.text,
      },
    [notice],
  );
}

function useArchiveCard(): RailCardCandidate | null {
  const fault = useAppState((state) => state.archiveError);
  return useMemo(
    () =>
      fault === null
        ? null
        : {
            ...offeredNow(`archive:${fault}`),
            priority: RAIL_CARD_PRIORITY.actionable,
            className: "chat-archive-error",
            role: "alert",
            persistDismissal: false,
            content: fault,
          },
    [fault],
  );
}

/** The composer of a conversation and the crew's page say the same in their place. */
function useProviderCard(): RailCardCandidate | null {
  const app = useApp();
  // True where the page already tells of the problem. With the chat tab active, an open chat gives
  // true and no chat gives false; the crew tab gives true, and any other tab false.
  const told = useAppState(({ chat, activeTab }) => (activeTab === "chat" ? chat !== null : activeTab === CREW_TAB));
  const readiness = useAppState(({ desktop }) => desktop?.readiness ?? null);
  const vendor = useAppState(crewOf).orchestratorVendor;
  return useMemo(() => {
    const issue = told ? null : orchestratorReadinessIssue(readiness, vendor);
    if (!issue) return null;
    // The id holds both provider and detail, so a change of either makes a different card. Unlike
    // the other two cards, this one leaves `persistDismissal` unset.
    return {
      ...offeredNow(`provider:${vendor}:${issue.detail}`),
      // Beside a closed sidebar it lies over the page, so it can always be put away.
      priority: RAIL_CARD_PRIORITY.actionable,
      content: (
        <>
          <ProviderReadinessNotice issue={issue} />
          <Button size="sm" onClick={() => navigate(app, "crew")}>
            Open Crew
          </Button>
        </>
      ),
    };
  }, [app, told, readiness, vendor]);
}

/**
 * Call it inside `useMemo`: it takes the current time, so calling it straight from a render would
 * make a new card each time.
 */
function offeredNow(id: string) {
  return { id, createdAt: Date.now(), isValid: () => true };
}
