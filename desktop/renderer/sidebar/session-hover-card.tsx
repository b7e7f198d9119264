/*
 * Opens one card for the whole rail and shares the means to trigger it through a context. Rows
 * spread the trigger's events; these set or clear a single timer, which ends in a change of the
 * shown session. Focus opens the card at once and pins it, while the pointer has to rest first.
 * Escape, a scroll outside the card, a resize, a disabled rail or a row that left the page closes
 * it.
 */
import {
  createContext,
  type FocusEvent,
  type PointerEvent,
  type ReactNode,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { isEscape, isFocusVisible } from "../controls/keyboard.ts";
import { lastDecision } from "./last-decision.ts";
import { SessionCard, type SessionCardProps, type SessionHoverRecord } from "./session-card.tsx";

const SHOW_AFTER_MS = 300;
const HIDE_AFTER_MS = 100;

interface TriggerEvents {
  onPointerEnter?: (event: PointerEvent<HTMLElement>) => void;
  onPointerLeave?: () => void;
  onFocus?: (event: FocusEvent<HTMLElement>) => void;
  onBlur?: () => void;
}

interface HoverCard {
  /** Spread these over the element whose session the card tells of. */
  trigger(record: SessionHoverRecord): TriggerEvents;
}

const HoverCardContext = createContext<HoverCard>({ trigger: () => ({}) });

/** Outside the rail no card opens. */
export function useSessionHoverCard(): HoverCard {
  return useContext(HoverCardContext);
}

/**
 * The record is the one the row had when its events fired, while the last decision is looked up
 * afresh on each render.
 */
type Shown = Pick<SessionCardProps, "record" | "anchor">;

export interface SessionHoverCardRailProps {
  disabled: boolean;
  state: DesktopState;
  children: ReactNode;
}

/** Shows a session's coordinates beside its row, under the pointer or the keyboard's focus. */
export function SessionHoverCardRail({ disabled, state, children }: SessionHoverCardRailProps) {
  const [shown, setShown] = useState<Shown | null>(null);
  const card = useRef<HTMLElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Opened by the focus: the pointer's leaving doesn't close it.
  const pinned = useRef(false);
  const enabled = useRef(!disabled);

  // Built once, with everything changeable read from refs, so the context value stays the same and
  // opening a card doesn't draw the rows again.
  const actions = useMemo(() => {
    // Showing and hiding share one timer, so the newer wish wins. Moving from one row to the next
    // replaces the pending hide, and the old card stays until the new one opens 300 ms later.
    const later = (action: () => void, delay: number) => {
      clearTimeout(timer.current);
      timer.current = setTimeout(action, delay);
    };
    const change = (next: Shown | null) => {
      clearTimeout(timer.current);
      setShown(next);
    };
    const show = (next: Shown) => {
      // Asked when the timer fires, not when it is set: within the delay the rail may fold or the
      // row may vanish.
      if (enabled.current && next.anchor.isConnected) change(next);
    };
    const hide = () => {
      pinned.current = false;
      change(null);
    };
    const leave = () => {
      clearTimeout(timer.current);
      if (!pinned.current) later(hide, HIDE_AFTER_MS);
    };
    const trigger = (record: SessionHoverRecord): TriggerEvents => ({
      // The anchor is taken out of the event right away, because React clears currentTarget once
      // the handler has returned.
      onPointerEnter: ({ currentTarget: anchor }) => later(() => show({ record, anchor }), SHOW_AFTER_MS),
      onPointerLeave: leave,
      onFocus({ currentTarget: anchor, target }) {
        if (!isFocusVisible(target)) return;
        pinned.current = true;
        show({ record, anchor });
      },
      onBlur: hide,
    });
    return { context: { trigger }, hide, leave };
  }, []);
  const { context, hide, leave } = actions;

  // Runs after every render on purpose, since a row can leave the page without any change to this
  // component's own values. It settles, as hiding sets shown to null.
  useEffect(() => {
    enabled.current = !disabled;
    if (shown && (disabled || !shown.anchor.isConnected)) hide();
  });
  useEffect(() => () => clearTimeout(timer.current), []);

  useEffect(() => {
    if (!shown) return;
    const onKeyDown = (event: globalThis.KeyboardEvent) => {
      if (isEscape(event)) hide();
    };
    const onScroll = (event: Event) => {
      if (!card.current?.contains(event.target as Node)) hide();
    };
    const onPointerDown = () => {
      // A press hands the card back to the pointer, so the next leave closes it even if focus had
      // opened it.
      pinned.current = false;
    };
    document.addEventListener("keydown", onKeyDown, true);
    // Scroll events of inner elements don't bubble; only the capture phase brings them to the
    // document.
    document.addEventListener("scroll", onScroll, true);
    document.addEventListener("pointerdown", onPointerDown, true);
    window.addEventListener("resize", hide);
    return () => {
      document.removeEventListener("keydown", onKeyDown, true);
      document.removeEventListener("scroll", onScroll, true);
      document.removeEventListener("pointerdown", onPointerDown, true);
      window.removeEventListener("resize", hide);
    };
  }, [shown, hide]);

  return (
    <HoverCardContext value={context}>
      {children}
      {shown && (
        <SessionCard
          key={shown.record.chatId}
          {...shown}
          decision={lastDecision(shown.record, state)}
          onSurface={(element) => {
            card.current = element;
          }}
          onPointerEnter={() => clearTimeout(timer.current)}
          onPointerLeave={leave}
        />
      )}
    </HoverCardContext>
  );
}
