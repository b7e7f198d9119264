/*
 * Draws the interface's icons as inline SVG on a 24 by 24 grid, in two families. Glyphs have
 * heavier strokes and are hidden from assistive technology by default; stroke icons are thinner
 * and can carry a title that makes them a named image. Both take their colour from the surrounding
 * text through `currentColor`. The named stroke icons come from a small factory that binds a
 * picture to the shared frame, so size, style and title work alike on them.
 */
import type { ComponentProps, ReactNode } from "react";

export interface GlyphProps extends ComponentProps<"svg"> {
  size?: number;
}

/** Heavy strokes for small marks inside controls. */
export function Glyph({ size = 14, children, ...rest }: GlyphProps) {
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={2}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      focusable="false"
      {...rest}
    >
      {children}
    </svg>
  );
}

/**
 * The path is passed as JSX children and so replaces any `children` among the props.
 */
export const TickGlyph = (props: GlyphProps) => (
  <Glyph {...props}>
    <path d="m5 12.5 4.5 4.5L19 7.5" />
  </Glyph>
);

export const DashGlyph = (props: GlyphProps) => (
  <Glyph {...props}>
    <path d="M6 12h12" />
  </Glyph>
);

export const ChevronGlyph = (props: GlyphProps) => (
  <Glyph {...props}>
    <path d="m6 9.5 6 6 6-6" />
  </Glyph>
);

export interface StrokeIconProps extends ComponentProps<"svg"> {
  size?: number;
  /** Makes the icon a named image; without it, it only decorates. */
  title?: string;
}

/**
 * The size is set as inline style too, so ordinary width rules in a style sheet don't override it,
 * and `flex: none` stops a flex row from squeezing the icon. The caller's style comes last and
 * wins.
 */
export function StrokeIcon({ size = 15, title, children, style, ...rest }: StrokeIconProps) {
  return (
    // biome-ignore lint/a11y/noSvgWithoutTitle: an icon without a title is hidden from assistive technology.
    <svg
      width={size}
      height={size}
      style={{ width: size, height: size, flex: "none", ...style }}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.5}
      strokeLinecap="round"
      strokeLinejoin="round"
      focusable="false"
      {...(title ? { role: "img" } : { "aria-hidden": true })}
      {...rest}
    >
      {title && <title>{title}</title>}
      {children}
    </svg>
  );
}

/**
 * Must be called at module level. Called during a render, it would return a new component type
 * each time, and React would remount the icon.
 */
function icon(picture: ReactNode) {
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each icon, as this module loads.
  return function Icon(props: StrokeIconProps) {
    return <StrokeIcon {...props}>{picture}</StrokeIcon>;
  };
}

export const IconMission = icon(
  <>
    <path d="M12 3 4.8 5.7v5.6c0 4.6 3 7.9 7.2 9.7 4.2-1.8 7.2-5.1 7.2-9.7V5.7L12 3Z" />
    <path d="m8.9 11.9 2.3 2.3 4.1-4.4" />
  </>,
);
export const IconAttention = icon(
  <>
    <path d="M6.2 9.6a5.8 5.8 0 0 1 11.6 0c0 5.4 2.2 6.8 2.2 6.8H4s2.2-1.4 2.2-6.8Z" />
    <path d="M10 19.6a2.2 2.2 0 0 0 4 0" />
  </>,
);
export const IconCrew = icon(
  <>
    <circle cx="9" cy="8" r="3.6" />
    <path d="M2.8 19.6c.4-3.7 2.8-5.8 6.2-5.8s5.8 2.1 6.2 5.8" />
    <circle cx="17.3" cy="9.4" r="2.5" />
    <path d="M17.9 14.4c2.1.3 3.2 1.8 3.4 4" />
  </>,
);
export const IconControl = icon(
  <>
    <rect x="3.5" y="4.5" width="17" height="15" rx="2" />
    <path d="M7.5 10h9M7.5 14h5.5" />
  </>,
);
export const IconTimeline = icon(<path d="M4 7h16M4 12h16M4 17h9" />);
export const IconSettings = icon(
  <>
    <circle cx="12" cy="12" r="3" />
    <path d="m10.3 3.5-.5 2.3-1.6.9-2.2-.8-1.7 3 1.7 1.6v1.9L4.3 14l1.7 3 2.2-.8 1.6.9.5 2.4h3.4l.5-2.4 1.6-.9 2.2.8 1.7-3-1.7-1.6v-1.9l1.7-1.6-1.7-3-2.2.8-1.6-.9-.5-2.3h-3.4Z" />
  </>,
);
export const IconPlus = icon(<path d="M12 5v14M5 12h14" />);
export const IconClose = icon(<path d="m6.5 6.5 11 11M17.5 6.5l-11 11" />);
export const IconSearch = icon(
  <>
    <circle cx="11" cy="11" r="6.5" />
    <path d="m16 16 4 4" />
  </>,
);
export const IconSidebar = icon(
  <>
    <rect x="3.5" y="4.5" width="17" height="15" rx="2.5" />
    <path d="M9.5 4.5v15" />
  </>,
);
export const IconFolder = icon(
  <path d="M3.5 7a2 2 0 0 1 2-2h3.7l2.3 2.5h7a2 2 0 0 1 2 2V17a2 2 0 0 1-2 2h-13a2 2 0 0 1-2-2V7Z" />,
);
export const IconSend = icon(<path d="M12 19V5.5M6 11l6-6 6 6" />);
/**
 * The rectangle's own fill overrides the `none` set on the frame, which makes this a solid square.
 */
export const IconStop = icon(<rect x="7" y="7" width="10" height="10" rx="2" fill="currentColor" />);
/**
 * The last segment is only 0.01 long; the round line caps turn it into the dot of the exclamation
 * mark.
 */
export const IconWarning = icon(<path d="M12 4 2.8 19.5h18.4L12 4ZM12 10v4.5M12 17.2h.01" />);
