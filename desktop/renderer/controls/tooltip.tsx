/*
 * Wraps a control and shows a label in the top layer while the control is hovered or has visible
 * focus. A press, Escape, a scroll or a resize hides it until the pointer enters or visible focus
 * arrives again. While it shows, a single child element is tied to it through `aria-describedby`.
 */
import {
  Children,
  cloneElement,
  type FocusEvent,
  isValidElement,
  type ReactElement,
  type ReactNode,
  useEffect,
  useId,
  useState,
} from "react";
import { cn } from "./cn.ts";
import { isEscape, isFocusVisible } from "./keyboard.ts";
import { showInTopLayer } from "./top-layer.ts";

export interface TooltipProps {
  label: ReactNode;
  /** "right" suits a column of icon buttons. */
  side?: "top" | "bottom" | "right";
  className?: string;
  children: ReactNode;
}

export function Tooltip({ label, side = "top", className, children }: TooltipProps) {
  const id = useId();
  const [hovered, setHovered] = useState(false);
  const [focused, setFocused] = useState(false);
  // Separate from hover and focus, which may still hold while the tooltip stays hidden.
  const [suppressed, setSuppressed] = useState(false);
  const shown = !suppressed && (hovered || focused);

  useEffect(() => {
    if (!shown) return;
    const suppress = () => setSuppressed(true);
    const onKeyDown = (event: KeyboardEvent) => {
      if (isEscape(event)) suppress();
    };
    document.addEventListener("keydown", onKeyDown);
    // Captures, because scroll events of elements inside the page don't bubble.
    document.addEventListener("scroll", suppress, true);
    window.addEventListener("resize", suppress);
    return () => {
      document.removeEventListener("keydown", onKeyDown);
      document.removeEventListener("scroll", suppress, true);
      window.removeEventListener("resize", suppress);
    };
  }, [shown]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only watches the control inside.
    <span
      className={cn("ui-tooltip-anchor", className)}
      onMouseEnter={() => {
        setHovered(true);
        setSuppressed(false);
      }}
      onMouseLeave={() => setHovered(false)}
      onPointerDown={() => setSuppressed(true)}
      onFocus={(event: FocusEvent) => {
        // Focus that fails this test neither shows the tooltip nor lifts the suppression a press
        // just set.
        const visible = isFocusVisible(event.target);
        setFocused(visible);
        if (visible) setSuppressed(false);
      }}
      onBlur={() => setFocused(false)}
    >
      {shown ? describedBy(children, id) : children}
      {shown && (
        <span
          ref={showInTopLayer}
          popover="manual"
          id={id}
          role="tooltip"
          className={cn("glass-surface ui-tooltip", side !== "top" && `ui-tooltip--${side}`)}
          data-material="hud"
        >
          {label}
        </span>
      )}
    </span>
  );
}

function describedBy(children: ReactNode, id: string): ReactNode {
  // Text or several children can't take the attribute; they come back unchanged.
  if (Children.count(children) !== 1 || !isValidElement(children)) return children;
  const child = children as ReactElement<{ "aria-describedby"?: string }>;
  // Cloning keeps the child's type and key, so React keeps its state; a description it already has
  // goes in beside the new id.
  return cloneElement(child, { "aria-describedby": cn(child.props["aria-describedby"], id) });
}
