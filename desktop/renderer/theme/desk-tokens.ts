/*
 * Holds the frozen table of palettes, sizes and status looks, and reads the canvas colours back
 * from the page. A token is mapped to its CSS variable and the computed value at an element is
 * taken, with the dark palette as fallback. The hook starts from that fallback, then reads the
 * element once it's mounted and again when a watched class changes.
 */
import { type RefObject, useEffect, useState } from "react";

/** The design vocabulary. Numbers are pixels unless a unit is named; `tokens.css` carries the same values. */
export const DeskTokens = deepFreeze({
  dark: {
    bg: "#141414",
    panel: "#181818",
    panel2: "#222222",
    border: "#2A2A2A",
    borderStrong: "#3A3A3A",
    textPrimary: "#E8E8E8",
    textSecondary: "#9B9B9B",
    textTertiary: "#8A8A8A",
    accent: "#82AAFF",
    accentHover: "#A8C0FF",
    accentWeak: "rgba(130,170,255,0.14)",
    statusReady: "#3FB37F",
    statusWarn: "#D8A23A",
    statusDanger: "#F26B61",
  },
  light: {
    bg: "#FFFFFF",
    panel: "#F6F7F8",
    panel2: "#ECEEF1",
    border: "#E2E5E9",
    borderStrong: "#C9CED6",
    textPrimary: "#14161A",
    textSecondary: "#545B66",
    textTertiary: "#62686F",
    accent: "#3D6FE0",
    accentHover: "#2F5DC6",
    accentWeak: "rgba(61,111,224,0.12)",
    statusReady: "#177245",
    statusWarn: "#8A5306",
    statusDanger: "#B03222",
  },
  variables: {
    bg: "--bg",
    panel: "--panel",
    panel2: "--panel-2",
    border: "--border",
    borderStrong: "--border-strong",
    textPrimary: "--text-primary",
    textSecondary: "--text-secondary",
    textTertiary: "--text-tertiary",
    accent: "--accent",
    accentHover: "--accent-hover",
    accentWeak: "--accent-weak",
    statusReady: "--status-ready",
    statusWarn: "--status-warn",
    statusDanger: "--status-danger",
  },
  space: { s1: 4, s2: 8, s3: 12, s4: 16, s5: 24, s6: 32, s7: 48 },
  radius: { sm: 4, md: 6, lg: 10 },
  motion: { fastMs: 120, baseMs: 180, ease: "cubic-bezier(0.2, 0.6, 0.2, 1)" },
  type: { title: 15, heading: 13, body: 13, meta: 12, micro: 11 },
  density: {
    comfortable: { row: 32, gap: 12, font: 13 },
    compact: { row: 24, gap: 8, font: 12 },
  },
  /** `colour` names a palette colour, `terminalCode` is the foreground code of a terminal. */
  tones: {
    good: { glyph: "●", colour: "statusReady", terminalCode: "32" },
    warn: { glyph: "◐", colour: "statusWarn", terminalCode: "33" },
    danger: { glyph: "✗", colour: "statusDanger", terminalCode: "31" },
    muted: { glyph: "○", colour: "textTertiary", terminalCode: "90" },
    accent: { glyph: "◆", colour: "accent", terminalCode: "36" },
  },
  statuses: {
    working: { tone: "good", label: "working" },
    idle: { tone: "muted", label: "idle" },
    offline: { tone: "muted", label: "offline" },
    blocked: { tone: "warn", label: "blocked" },
    failed: { tone: "danger", label: "failed" },
    error: { tone: "danger", label: "error" },
    done: { tone: "good", label: "done" },
    unknown: { tone: "muted", label: "unknown" },
    running: { tone: "good", label: "running" },
    queued: { tone: "muted", label: "queued" },
    waiting_approval: { tone: "warn", label: "waiting for approval" },
    paused: { tone: "warn", label: "paused" },
    cancelled: { tone: "muted", label: "cancelled" },
    completed: { tone: "good", label: "completed" },
    active: { tone: "accent", label: "active" },
    archived: { tone: "muted", label: "archived" },
    pending: { tone: "warn", label: "pending" },
    approved: { tone: "good", label: "approved" },
    rejected: { tone: "danger", label: "rejected" },
    review: { tone: "warn", label: "in review" },
    backlog: { tone: "muted", label: "backlog" },
    ready: { tone: "good", label: "ready" },
    landed: { tone: "good", label: "landed" },
    abandoned: { tone: "muted", label: "abandoned" },
    degraded: { tone: "warn", label: "degraded" },
    unavailable: { tone: "danger", label: "unavailable" },
    stale: { tone: "warn", label: "stale" },
    checking: { tone: "accent", label: "checking" },
    unchecked: { tone: "muted", label: "not checked" },
  },
  grid: { centreColumns: 20, rows: 5 },
});

/**
 * This list drives the CanvasTokens type, the reading and the comparison in the hook. A name added
 * here must exist both in the variables and in the dark palette.
 */
const CANVAS_TOKENS = ["bg", "textPrimary", "textTertiary", "panel", "border", "borderStrong", "accent"] as const;

/** The colours that canvas views draw with. */
export type CanvasTokens = Record<(typeof CANVAS_TOKENS)[number], string>;

export function readDeskTokens(element?: Element | null): CanvasTokens {
  // Without an element, or where getComputedStyle doesn't exist, as outside a browser, every
  // colour comes from the dark palette.
  const style = element && typeof getComputedStyle === "function" ? getComputedStyle(element) : null;
  // An unset property reads as an empty string, not null, so the fallback needs || where ?? would
  // keep the empty value. The trim drops spaces that may surround a custom property's value.
  const read = (token: (typeof CANVAS_TOKENS)[number]) =>
    style?.getPropertyValue(DeskTokens.variables[token]).trim() || DeskTokens.dark[token];
  return Object.fromEntries(CANVAS_TOKENS.map((token) => [token, read(token)])) as CanvasTokens;
}

/** The live colours at an element; they follow the theme. */
export function useDeskTokens(element: RefObject<Element | null>): CanvasTokens {
  // The ref isn't filled yet during the first render, so the state starts with the fallback
  // colours.
  const [tokens, setTokens] = useState(() => readDeskTokens());
  useEffect(() => {
    const current = element.current;
    // The element has to be mounted when the effect runs, since a change of the ref's content
    // doesn't run it again.
    if (!current) return;
    const publish = () =>
      setTokens((old) => {
        const next = readDeskTokens(current);
        // Each read builds a new object. Handing back the old one when no colour differs lets
        // React skip the render, and spares canvas views a needless redraw.
        return CANVAS_TOKENS.every((token) => old[token] === next[token]) ? old : next;
      });
    // The observer reports only later changes, so the present colours are read once by hand.
    publish();
    const observer = new MutationObserver(publish);
    // A filter alone is enough to switch on the watching of attributes. Only the class of this one
    // node is watched, not those of its descendants; without an .app ancestor it's the root
    // element.
    observer.observe(current.closest(".app") ?? document.documentElement, { attributeFilter: ["class"] });
    return () => observer.disconnect();
  }, [element]);
  return tokens;
}

/**
 * The const type parameter keeps literal types such as "statusReady", which lets tokens be checked
 * by name. As a hoisted declaration it can be called above, while the module loads.
 */
function deepFreeze<const T extends object>(value: T): T {
  // Members are frozen before their parent. The table must hold no null, which also has the type
  // "object" and would make Object.values throw.
  for (const member of Object.values(value)) if (typeof member === "object") deepFreeze(member);
  return Object.freeze(value);
}
