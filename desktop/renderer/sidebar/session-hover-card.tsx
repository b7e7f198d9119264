import {
  createContext,
  type FocusEvent,
  type KeyboardEvent,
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
  onBlur?: (event: FocusEvent<HTMLElement>) => void;
  onKeyDown?: (event: KeyboardEvent) => void;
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
  const latest = useRef<Shown>(null);
  // The focus that returns to the row must not open its card again.
  const givingBack = useRef(false);

  const actions = useMemo(() => {
    const later = (action: () => void, delay: number) => {
      clearTimeout(timer.current);
      timer.current = setTimeout(action, delay);
    };
    const change = (next: Shown | null) => {
      clearTimeout(timer.current);
      latest.current = next;
      setShown(next);
    };
    const show = (next: Shown) => {
      if (enabled.current && next.anchor.isConnected) change(next);
    };
    const hide = () => {
      const anchor = latest.current?.anchor;
      const heldFocus = card.current?.contains(document.activeElement);
      pinned.current = false;
      change(null);
      if (!heldFocus || !anchor?.isConnected) return;
      givingBack.current = true;
      anchor.focus({ preventScroll: true });
      givingBack.current = false;
    };
    const leave = () => {
      clearTimeout(timer.current);
      if (!pinned.current) later(hide, HIDE_AFTER_MS);
    };
    const trigger = (record: SessionHoverRecord): TriggerEvents => ({
      onPointerEnter: ({ currentTarget: anchor }) => later(() => show({ record, anchor }), SHOW_AFTER_MS),
      onPointerLeave: leave,
      onFocus({ currentTarget: anchor, target }) {
        if (givingBack.current || !isFocusVisible(target)) return;
        pinned.current = true;
        show({ record, anchor });
      },
      onBlur(event) {
        if (!card.current?.contains(event.relatedTarget)) hide();
      },
      onKeyDown(event) {
        const button = card.current?.querySelector("button");
        if (event.key !== "Tab" || event.shiftKey || !button) return;
        event.preventDefault();
        button.focus();
      },
    });
    return { context: { trigger }, hide, leave };
  }, []);
  const { context, hide, leave } = actions;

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
      pinned.current = false;
    };
    document.addEventListener("keydown", onKeyDown, true);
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
          onFocus={() => {
            pinned.current = true;
          }}
          onBlur={(event) => {
            const next = event.relatedTarget;
            if (next !== shown.anchor && !event.currentTarget.contains(next)) hide();
          }}
        />
      )}
    </HoverCardContext>
  );
}
