import {
  createContext,
  type FocusEvent,
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
  useContext,
  useEffect,
  useId,
  useMemo,
  useRef,
  useState,
} from "react";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { Badge } from "../controls/badge.tsx";
import { Button } from "../controls/button.tsx";
import { isEscape, isFocusVisible } from "../controls/keyboard.ts";
import { Rows } from "../controls/rows.tsx";
import { showInTopLayer } from "../controls/top-layer.ts";
import { lastDecision } from "./last-decision.ts";
import "./session-hover-card.css";

const SHOW_AFTER_MS = 300;
const HIDE_AFTER_MS = 100;

export interface SessionHoverRecord {
  chatId: string;
  taskId: string;
  title: string;
  coordinate: string;
  path: string;
  worktree?: string;
  diff?: string;
  gate?: string;
  ports: readonly { port: number; label: string; onPreview?: () => void }[];
}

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

interface Shown {
  record: SessionHoverRecord;
  anchor: HTMLElement;
}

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

interface SessionCardProps extends Shown {
  decision: string | undefined;
  onSurface: (element: HTMLElement | null) => void;
  onPointerEnter: () => void;
  onPointerLeave: () => void;
  onFocus: () => void;
  onBlur: (event: FocusEvent) => void;
}

function SessionCard({ record, anchor, decision, onSurface, ...events }: SessionCardProps) {
  const factsId = useId();
  const box = anchor.getBoundingClientRect();
  const left = Math.max(8, Math.min(box.right + 8, window.innerWidth - 368));
  const top = Math.max(8, Math.min(box.top, window.innerHeight - 320));

  // The row itself doesn't render for it: a thousand others would too.
  useEffect(() => {
    anchor.setAttribute("aria-describedby", factsId);
    return () => anchor.removeAttribute("aria-describedby");
  }, [anchor, factsId]);

  const optional = [
    ["Worktree", record.worktree],
    ["Diff", record.diff],
    ["Gate", record.gate],
    ["Last decision", decision],
  ] as const;
  const rows = [
    ...(record.coordinate ? [{ label: "Session", value: <code>{record.coordinate}</code> }] : []),
    { label: "Path", value: record.path },
    ...optional.flatMap(([label, value]) => (value?.trim() ? { label, value } : [])),
  ];

  return (
    <section
      ref={(element) => {
        onSurface(element);
        showInTopLayer(element);
      }}
      popover="manual"
      role="dialog"
      aria-label={record.title}
      className="glass-surface session-hover-card"
      data-material="float"
      style={{ left, top, maxHeight: `calc(100vh - ${top + 8}px)` }}
      onKeyDown={(event) => {
        const first = event.currentTarget.querySelector("button");
        if (event.key !== "Tab" || !event.shiftKey || event.target !== first) return;
        event.preventDefault();
        anchor.focus();
      }}
      {...events}
    >
      <h3>{record.title}</h3>
      <div id={factsId}>
        <Rows rows={rows} />
      </div>
      {record.ports.length > 0 && (
        <div className="session-hover-ports">
          Ports:{" "}
          {record.ports.map(({ port, label, onPreview }) => (
            <span key={port}>
              <Badge>{label}</Badge>
              {onPreview && (
                <Button size="sm" variant="ghost" aria-label={`Preview localhost port ${port}`} onClick={onPreview}>
                  Preview
                </Button>
              )}
            </span>
          ))}
        </div>
      )}
    </section>
  );
}
