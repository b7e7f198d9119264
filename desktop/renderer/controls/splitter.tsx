/*
 * Draws a vertical handle that changes a size by dragging or by key. It keeps no size: a drag or
 * key only reports a new value through `onChange`, and the owner passes the size back as `value`.
 */
import { type KeyboardEvent, type PointerEvent, useEffect, useRef, useState } from "react";
import { cn } from "./cn.ts";
import { followPointer } from "./follow-pointer.ts";

export interface SplitterProps {
  /** The current size in pixels; the owner clamps what `onChange` reports. */
  value: number;
  min: number;
  max: number;
  /** 1 when dragging to the right grows the value, -1 when it shrinks it. */
  sign: 1 | -1;
  label: string;
  onChange: (value: number) => void;
  className?: string;
}

const KEY_STEP = 16;

export function Splitter({ value, min, max, sign, label, onChange, className }: SplitterProps) {
  const [dragging, setDragging] = useState(false);
  const endDrag = useRef<() => void>(undefined);
  // A drag outlives renders, so it reads the newest callback here.
  const report = useRef(onChange);
  useEffect(() => {
    report.current = onChange;
  });
  // Ends a drag still running when the splitter goes away.
  useEffect(() => () => endDrag.current?.(), []);

  const startDrag = (event: PointerEvent) => {
    if (event.button !== 0) return;
    event.preventDefault();
    endDrag.current?.();
    const startX = event.clientX;
    setDragging(true);
    // `value` and `startX` stay as they were at the press, so each move counts from there: with
    // 300, sign -1 and 20 pixels to the left, 300 + -1 * -20 = 320.
    endDrag.current = followPointer(
      (x) => report.current(value + sign * (x - startX)),
      () => {
        endDrag.current = undefined;
        setDragging(false);
      },
    );
  };

  const onKeyDown = (event: KeyboardEvent) => {
    // With sign -1 the arrows swap: at 300, ArrowRight gives 284.
    const next = { ArrowLeft: value - sign * KEY_STEP, ArrowRight: value + sign * KEY_STEP, Home: min, End: max }[
      event.key
    ];
    if (next === undefined) return;
    event.preventDefault();
    onChange(next);
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule of the page can't be moved by the keyboard.
    <div
      role="separator"
      aria-orientation="vertical"
      aria-valuenow={Math.round(value)}
      aria-valuemin={min}
      aria-valuemax={max}
      aria-label={label}
      tabIndex={0}
      className={cn("panel-splitter", dragging && "dragging", className)}
      onPointerDown={startDrag}
      onKeyDown={onKeyDown}
    >
      <span className="panel-splitter-line" aria-hidden="true" />
    </div>
  );
}
