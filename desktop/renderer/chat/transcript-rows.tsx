/*
 * Draws the rows of a chat transcript: spoken messages, and the work done in a turn with its tool
 * cards, notes and subagent buttons. A work row turns its activities into cards and derives a
 * problem label from them, and that label feeds both the badge and the rule that unfolds the row.
 * The fold is compared with the row's live and attention flags during each render, so it follows
 * the turn while a click can still override it. Subagent buttons hand a job id to the caller's
 * callback and open nothing themselves.
 */
import { vendorShortLabel } from "@zova/contracts/vendors/vendor-sets";
import { memo, useMemo } from "react";
import { Badge } from "../controls/badge.tsx";
import { cn } from "../controls/cn.ts";
import { CopyButton } from "../controls/copy-button.tsx";
import { ChevronGlyph } from "../controls/icons.tsx";
import { jobStatusFromJobState, paintJobStatus } from "../jobs/job-status.ts";
import type { SubagentTab } from "../workspace/subagent-tabs.ts";
import { ChatMarkdown } from "./chat-markdown.tsx";
import type { MessageItem, WorkItem } from "./chat-transcript.ts";
import { useKeptState } from "./kept-state.ts";
import { ToolCardList } from "./tool-card-list.tsx";
import { buildToolCards, toolCardProblems } from "./tool-cards.ts";

export interface Subagent extends Pick<SubagentTab, "jobId" | "vendor" | "status"> {
  /** What it works at: several may be of one vendor. */
  task?: string;
  waitingApproval?: boolean;
  /** An earlier turn sent it. */
  isOld?: boolean;
}

/**
 * A user's words go into a plain paragraph, so markdown signs they typed stay visible, while all
 * other text passes through the markdown renderer. Memoised on the item's identity, so a changed
 * message needs a new object to be drawn.
 */
export const TranscriptMessage = memo(function TranscriptMessage({ item }: { item: MessageItem }) {
  const { role, text, live } = item;
  return (
    <article className={cn("chat-message", `chat-message--${role}`, live && "is-live")}>
      <header className="chat-message__role">
        {role === "user" ? "You" : item.finalSummary ? "ZOVA · Summary" : "ZOVA"}
        {item.finalSummary && <CopyButton text={text} className="chat-message__copy" />}
      </header>
      {role === "user" ? <p className="chat-message__text">{text}</p> : <ChatMarkdown text={text} />}
    </article>
  );
});

export interface TranscriptWorkProps {
  item: WorkItem;
  /** Names the turn in the conversation. */
  id: string;
  subagents?: readonly Subagent[];
  /**
   * Without this callback the subagent group is left out, even when there are subagents to list.
   */
  onOpenSubagent?: (jobId: string) => void;
}

export const TranscriptWork = memo(function TranscriptWork(props: TranscriptWorkProps) {
  const { item, id, subagents = [], onOpenSubagent } = props;
  // The cards are rebuilt only when the item itself is another object; activities changed in place
  // would leave the old cards standing.
  const cards = useMemo(() => buildToolCards(item.activities), [item]);
  // The label counts as attention even when the item's own flag is unset, so a failing tool card
  // alone can unfold the row.
  const problems = toolCardProblems(cards).label;
  const [open, toggle] = useUnfolding(id, item.live, item.needsAttention || problems !== undefined);
  return (
    <section className={cn("chat-work", item.live && "is-live", (item.needsAttention || problems) && "is-attention")}>
      <div className="chat-work__summary">
        <button type="button" className="chat-work__toggle" aria-expanded={open} onClick={toggle}>
          <ChevronGlyph size={13} />
          Worked for {item.duration}
        </button>
        {problems && (
          <Badge tone="danger" role={item.live ? "alert" : "img"} aria-label={`Needs attention: ${problems}`}>
            {problems}
          </Badge>
        )}
        {saysMore(item.phases) && (
          <ul className="chat-work__phases" aria-label="Execution phases">
            {item.phases.map((phase) => (
              <li key={phase}>{phase}</li>
            ))}
          </ul>
        )}
      </div>
      {open && (
        <div className="chat-work__body">
          <ToolCardList cards={cards} live={item.live} id={id} />
          {item.phaseNotes.length > 0 && (
            <ul className="chat-work__notes" aria-label="Phase summaries">
              {item.phaseNotes.map((note, position) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: notes are only added at the end.
                <li key={position}>{note}</li>
              ))}
            </ul>
          )}
          {onOpenSubagent && subagents.length > 0 && (
            // biome-ignore lint/a11y/useSemanticElements: no form stands behind it.
            <div className="chat-work__crew" role="group" aria-label="Dispatched subagents">
              <h4>Dispatched crew</h4>
              <SubagentButtons subagents={subagents} onOpen={onOpenSubagent} />
            </div>
          )}
        </div>
      )}
    </section>
  );
});

/** "Worked for 22s" needs no "Worked" beside it. */
const saysMore = (phases: readonly string[]) => phases.some((phase) => phase !== "Worked");

export function SubagentButtons(props: { subagents: readonly Subagent[]; onOpen: (jobId: string) => void }) {
  // A pending approval outranks the job's own state, so the dot shows the wait even if the status
  // says something else. The job id is the key and has to be unique within the list.
  return props.subagents.map(({ jobId, vendor, status, waitingApproval, task }) => (
    <button key={jobId} type="button" className="chat-subagent" title={task} onClick={() => props.onOpen(jobId)}>
      <span
        className={cn(
          "chat-subagent__dot",
          paintJobStatus(waitingApproval ? "awaiting-approval" : jobStatusFromJobState(status)).className,
        )}
        aria-hidden="true"
      />
      Open {vendorShortLabel(vendor)}
      {task && <span className="chat-subagent__task">{task}</span>}
    </button>
  ));
}

/** Opens when the work starts or something goes wrong, closes when neither holds; between, it's the operator's. */
function useUnfolding(id: string, live: boolean, attention: boolean): [open: boolean, toggle: () => void] {
  const [fold, setFold] = useKeptState(id, { open: live || attention, live, attention });
  // The change is handled while rendering, not in an effect, so the old fold needn't be painted
  // first. Both flags must be stored with the new fold, otherwise this comparison would stay true
  // on the following renders.
  if (fold.live !== live || fold.attention !== attention) {
    // Only a flag that rises is news. If the operator folds a live row and a problem then appears,
    // attention goes from false to true and the row opens again.
    const isNews = (live && !fold.live) || (attention && !fold.attention);
    // When live falls to false without attention, nothing is news and neither flag holds, so open
    // becomes false. If attention still holds at that moment, the row stays as the operator left
    // it.
    setFold({ live, attention, open: isNews || (fold.open && (live || attention)) });
  }
  // Spreading the fold keeps the remembered flags, so a click isn't taken for a change of state on
  // the next render.
  return [fold.open, () => setFold({ ...fold, open: !fold.open })];
}
