/*
 * Draws options as a radio group of buttons and reports the chosen value, which the owner holds.
 * The group has one tab stop, and keys move from there over the enabled options: `stepFrom` finds
 * the next index, then `moveTo` focuses that button and reports its value at once.
 */
import { type KeyboardEvent, type ReactNode, useRef } from "react";
import { cn } from "./cn.ts";
import { enabledIndices, stepFrom } from "./option-list.ts";

export interface SegmentedOption<V extends string> {
  value: V;
  label: ReactNode;
  title?: string;
  disabled?: boolean;
}

export interface SegmentedControlProps<V extends string> {
  value: V;
  onValueChange: (value: V) => void;
  options: readonly SegmentedOption<V>[];
  label: string;
  size?: "sm" | "md";
  className?: string;
}

/** A few options side by side, one of them chosen; the choice follows the focus. */
export function SegmentedControl<V extends string>(props: SegmentedControlProps<V>) {
  const { value, onValueChange, options, label, size = "md", className } = props;
  const group = useRef<HTMLDivElement>(null);
  const enabled = enabledIndices(options);
  // A value that matches no option gives -1, which becomes 0, so the first option shows as
  // checked.
  const selected = Math.max(
    0,
    options.findIndex((option) => option.value === value),
  );
  // A disabled button can't take the focus, so the tab stop moves to the first enabled option:
  // with option 0 chosen but disabled and 1 enabled, it is 1.
  const tabStop = enabled.includes(selected) ? selected : (enabled[0] ?? 0);

  const moveTo = (index: number | undefined) => {
    if (index === undefined) return;
    // Counts on one button per option in the same order, disabled ones included, so a label must
    // not hold a button.
    group.current?.querySelectorAll("button")[index]?.focus();
    onValueChange(options[index]!.value);
  };
  const onKeyDown = (event: KeyboardEvent, index: number) => {
    const target = {
      ArrowRight: () => stepFrom(enabled, index, 1, enabled[0]),
      ArrowDown: () => stepFrom(enabled, index, 1, enabled[0]),
      // With 0 and 2 enabled, a step back from 0 gives position (0 - 1 + 2) % 2 = 1, which is
      // index 2.
      ArrowLeft: () => stepFrom(enabled, index, -1, enabled[0]),
      ArrowUp: () => stepFrom(enabled, index, -1, enabled[0]),
      Home: () => enabled[0],
      End: () => enabled.at(-1),
    }[event.key];
    if (!target) return;
    event.preventDefault();
    moveTo(target());
  };

  return (
    <div
      ref={group}
      role="radiogroup"
      aria-label={label}
      className={cn("ui-segmented", `ui-segmented--${size}`, className)}
    >
      {options.map((option, index) => (
        // biome-ignore lint/a11y/useSemanticElements: buttons in a group with one tab stop, as the pattern for radio groups asks.
        <button
          key={option.value}
          type="button"
          role="radio"
          className="ui-segmented__option"
          aria-checked={index === selected}
          data-state={index === selected ? "on" : "off"}
          disabled={option.disabled}
          title={option.title}
          tabIndex={index === tabStop ? 0 : -1}
          onClick={() => {
            if (option.value !== value) onValueChange(option.value);
          }}
          onKeyDown={(event) => onKeyDown(event, index)}
        >
          {option.label}
        </button>
      ))}
    </div>
  );
}
