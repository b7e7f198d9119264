/*
 * Shows a help text in a native `details` element, which does the opening and toggling itself.
 * Listeners on the document add what it lacks: closing on a press outside or on Escape.
 */
import { type ReactNode, useEffect, useRef } from "react";
import { cn } from "./cn.ts";
import { isEscape } from "./keyboard.ts";

export interface HelpTipProps {
  label: string;
  align?: "start" | "end";
  className?: string;
  children: ReactNode;
}

/** A "?" that opens an explanation. */
export function HelpTip({ label, align, className, children }: HelpTipProps) {
  const details = useRef<HTMLDetailsElement>(null);

  useEffect(() => {
    const close = () => {
      if (details.current) details.current.open = false;
    };
    const onPointerDown = (event: PointerEvent) => {
      // The summary lies inside `details`, so pressing it isn't an outside press; closing here
      // would let the click that follows open it again.
      if (details.current?.open && !details.current.contains(event.target as Node)) close();
    };
    const onKeyDown = (event: KeyboardEvent) => {
      // While the tip is closed, Escape is left untouched for other handlers.
      if (!details.current?.open || !isEscape(event)) return;
      event.preventDefault();
      close();
    };
    // Registered once on mount: the handlers read the element from the ref when they run, so they
    // need no renewal.
    document.addEventListener("pointerdown", onPointerDown);
    document.addEventListener("keydown", onKeyDown);
    return () => {
      document.removeEventListener("pointerdown", onPointerDown);
      document.removeEventListener("keydown", onKeyDown);
    };
  }, []);

  return (
    <details ref={details} className={cn("help-tip", align === "end" && "help-tip-end", className)}>
      <summary aria-label={label} title={label}>
        <span aria-hidden="true">?</span>
      </summary>
      <div className="help-tip-body glass-surface" data-material="float" role="note" data-overlay="">
        {children}
      </div>
    </details>
  );
}
