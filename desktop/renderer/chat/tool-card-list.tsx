/*
 * Renders tool cards as an ordered list that starts with the last hundred and grows backwards on
 * request. The list hands each card the turn's `live` flag and an id made of its own id and the
 * card's key; the card component derives its spinner, error styling and accessibility role from
 * the status. The head carries the glyph, title, tool and state, while the body is mounted when
 * the card is open and has something to show. Apart from the limit and the kept open state, what
 * appears follows from the props.
 */
import { type ReactNode, useState } from "react";
import { Button } from "../controls/button.tsx";
import { cn } from "../controls/cn.ts";
import { useKeptState } from "./kept-state.ts";
import type { CardStatus, ToolCard } from "./tool-cards.ts";
import type { ToolIcon } from "./tool-names.ts";
import "./tool-card-list.css";

/**
 * The Record type keeps this complete: a new ToolIcon doesn't compile until it has a glyph here.
 */
const GLYPHS: Readonly<Record<ToolIcon, string>> = {
  terminal: ">_",
  graph: "◇",
  brain: "◈",
  file: "≡",
  edit: "±",
  crew: "⁂",
  gate: "!",
  step: "·",
};

/**
 * "running" shows while a pending card spins; stateLabel has other words for one that no longer
 * does. The empty `note` entry satisfies the Record, since stateLabel answers notes before it
 * looks here.
 */
const STATE_WORDS: Readonly<Record<CardStatus, string>> = {
  pending: "running",
  ok: "done",
  failed: "failed",
  denied: "denied by ZOVA governance",
  note: "",
};

/** More cards than this are asked for, step by step. */
const SHOWN_AT_FIRST = 100;

export interface ToolCardListProps {
  cards: readonly ToolCard[];
  /** The turn still runs. */
  live: boolean;
  /** Names the list among the conversation's others. */
  id: string;
}

export function ToolCardList({ cards, live, id }: ToolCardListProps) {
  const [limit, setLimit] = useState(SHOWN_AT_FIRST);
  // Must stay below useState: React needs the same hooks in the same order on each render, also
  // when an empty list gets its first card.
  if (cards.length === 0) return null;
  // With 250 cards and a limit of 100, 150 stay hidden; two clicks raise the limit to 300 and show
  // them all. Without Math.max, 80 cards would give -20, and slice(-20) would drop the first 60.
  const earlier = Math.max(0, cards.length - limit);
  return (
    <>
      {earlier > 0 && (
        <Button size="sm" variant="ghost" onClick={() => setLimit(limit + SHOWN_AT_FIRST)}>
          Show earlier steps ({earlier})
        </Button>
      )}
      <ol className="tool-cards" aria-label="Tool and execution activity">
        {cards.slice(earlier).map((card) => (
          <li key={card.key}>
            <ToolCallCard card={card} turnLive={live} id={`${id}/${card.key}`} />
          </li>
        ))}
      </ol>
    </>
  );
}

function ToolCallCard({ card, turnLive, id }: { card: ToolCard; turnLive: boolean; id: string }) {
  const isProblem = card.status === "failed" || card.status === "denied";
  // The id joins the list's id with the card's key, because keys start again from position 0 in
  // another list.
  const [open, setOpen] = useKeptState(id, isProblem);
  // A pending card spins as long as it or its turn is live. When neither is, no outcome is being
  // waited for, so it turns `is-stalled` and its label says that no result was recorded.
  const spinning = card.status === "pending" && (card.live || turnLive);
  // Without a body the head is a plain div, so that the keyboard doesn't stop at a button with
  // nothing to unfold.
  const hasBody = Boolean(card.detail.length || card.reason || card.args || card.output);
  const head = <CardHead card={card} spinning={spinning} caret={hasBody ? (open ? "▾" : "▸") : "·"} />;
  return (
    <ToolInvocation
      className={cn(
        "tool-card",
        `tool-card--${card.status}`,
        card.live && "is-live",
        card.status === "pending" && !spinning && "is-stalled",
        isProblem && "is-error",
      )}
      data-tool-phase={phaseFor(card.status, spinning)}
      // An old failure that scrolls into view is no news.
      role={isProblem && card.live ? "alert" : undefined}
    >
      {hasBody ? (
        <button type="button" className="tool-card__head" aria-expanded={open} onClick={() => setOpen(!open)}>
          {head}
        </button>
      ) : (
        <div className="tool-card__head">{head}</div>
      )}
      {open && hasBody && <CardBody card={card} />}
    </ToolInvocation>
  );
}

function CardHead({ card, spinning, caret }: { card: ToolCard; spinning: boolean; caret: string }) {
  // The tool's name is left out where it equals the title, as it does for a short name that
  // describeTool has no wording for.
  const { title, tool, summary, repeat } = card;
  const state = stateLabel(card, spinning);
  return (
    <>
      <span className="tool-card__caret" aria-hidden="true">
        {caret}
      </span>
      <span className="tool-card__icon" aria-hidden="true">
        {GLYPHS[card.icon]}
      </span>
      <span className="tool-card__title">{title}</span>
      {tool && tool !== title && (
        <code className="tool-card__tool" title={tool}>
          {tool}
        </code>
      )}
      {summary && <code className="tool-card__summary">{summary}</code>}
      {repeat > 1 && (
        <span className="tool-card__repeat" role="img" aria-label={`repeated ${repeat} times`}>
          ×{repeat}
        </span>
      )}
      <span className="tool-card__state">
        {spinning && <span className="chat-spinner" aria-hidden="true" />}
        {state}
      </span>
    </>
  );
}

function CardBody({ card }: { card: ToolCard }) {
  const { reason, args, output, detail } = card;
  return (
    <div className="tool-card__body">
      {reason && <p className="tool-card__reason">{reason}</p>}
      {(args || output || detail.length > 0) && <p className="tool-card__origin">Tool activity · untrusted</p>}
      {args && <ToolInvocationRawData title="Called with" data={args} variant="compact" />}
      {card.argsTruncated && <p className="tool-card__cut">Arguments truncated by ZOVA.</p>}
      {output && <ToolInvocationRawData title="Returned" data={output} />}
      {card.outputTruncated && <p className="tool-card__cut">Earlier output dropped; ZOVA kept the end.</p>}
      {detail.length > 0 && (
        <ToolInvocationRawData title={args || output ? "Ledger lines" : "Tool Details"} data={detail.join("\n")} />
      )}
      {card.detailTruncated && <p className="tool-card__cut">Output truncated for display.</p>}
    </div>
  );
}

/**
 * `className` is taken out of the rest because the spread comes last and would overwrite the
 * joined classes. `children` and `data-tool-phase` pass through that spread; TypeScript accepts
 * hyphenated JSX attributes without a declaration.
 */
export function ToolInvocation({ className, ...rest }: { children: ReactNode; className?: string; role?: "alert" }) {
  return <div className={cn("tool-invocation", className)} {...rest} />;
}

export interface ToolInvocationRawDataProps {
  data: unknown;
  title?: string;
  variant?: "default" | "compact";
}

/**
 * A string is shown as it is, since JSON.stringify would put it in quotes and turn its line breaks
 * into "\n". Other values are indented by two spaces.
 */
export function ToolInvocationRawData({ data, title = "Data", variant = "default" }: ToolInvocationRawDataProps) {
  return (
    <section className={`tool-raw tool-raw--${variant}`}>
      <h4>{title}</h4>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a long text scrolls by keyboard too. */}
      <pre tabIndex={0}>{typeof data === "string" ? data : JSON.stringify(data, null, 2)}</pre>
    </section>
  );
}

function stateLabel({ status, governance }: ToolCard, spinning: boolean): string {
  // Comes first because a note has no outcome to name; a governance decision, if there is one,
  // stands in its place.
  if (status === "note") return governance ?? "";
  return status === "pending" && !spinning ? "no result recorded" : STATE_WORDS[status];
}

function phaseFor(status: CardStatus, spinning: boolean): string {
  if (status === "failed" || status === "denied") return "output-error";
  // `ok` and `note` both count as finished here, which leaves just the pending cards for the last
  // line.
  if (status !== "pending") return "output-available";
  return spinning ? "input-streaming" : "input-available";
}
