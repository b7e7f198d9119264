/*
 * Draws a three-state checkbox as a button, alone or with a clickable label beside it. Both parts
 * are controlled: a click only reports the wanted value, and the mark changes once the caller
 * passes new props. Box and label share one rule for the next value, so they can't disagree.
 */
import { type ComponentProps, type ReactNode, useId } from "react";
import { cn } from "./cn.ts";
import { DashGlyph, TickGlyph } from "./icons.tsx";

export interface CheckboxProps extends Omit<ComponentProps<"button">, "value"> {
  checked: boolean;
  onCheckedChange: (checked: boolean) => void;
  indeterminate?: boolean;
}

export function Checkbox({ checked, onCheckedChange, indeterminate, className, onClick, ...rest }: CheckboxProps) {
  const state = indeterminate ? "mixed" : checked ? "checked" : "unchecked";
  return (
    // biome-ignore lint/a11y/useSemanticElements: a native box can't be drawn in the mixed state by a style sheet.
    <button
      type="button"
      role="checkbox"
      aria-checked={indeterminate ? "mixed" : checked}
      data-state={state}
      className={cn("ui-checkbox", className)}
      onClick={(event) => {
        onClick?.(event);
        // The caller's own click handler runs first and can veto the change with `preventDefault`.
        if (!event.defaultPrevented) onCheckedChange(nextChecked(checked, indeterminate));
      }}
      {...rest}
    >
      <span className="ui-checkbox__mark" aria-hidden="true">
        {state === "mixed" && <DashGlyph size={12} />}
        {state === "checked" && <TickGlyph size={12} />}
      </span>
    </button>
  );
}

export interface CheckboxFieldProps extends CheckboxProps {
  children: ReactNode;
}

export function CheckboxField({ children, ...box }: CheckboxFieldProps) {
  const labelId = useId();
  // A name given by the caller wins; otherwise the visible label names the box through its
  // generated id.
  const named = box["aria-label"] !== undefined || box["aria-labelledby"] !== undefined;
  return (
    <span className="ui-checkbox-field" data-disabled={box.disabled || undefined}>
      <Checkbox aria-labelledby={named ? undefined : labelId} {...box} />
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the box itself takes the keys. */}
      <span
        id={labelId}
        className="ui-checkbox-field__label"
        onClick={() => {
          if (!box.disabled) box.onCheckedChange(nextChecked(box.checked, box.indeterminate));
        }}
      >
        {children}
      </span>
    </span>
  );
}

/**
 * A mixed box becomes checked whatever `checked` says: (true, true) gives true, whereas (true,
 * false) gives false.
 */
function nextChecked(checked: boolean, indeterminate = false): boolean {
  return indeterminate || !checked;
}
