import type { ReactNode } from "react";

export interface SelectOption {
  value: string;
  label: ReactNode;
  /** For type-ahead and the tooltip, where the label is more than text. */
  text?: string;
  disabled?: boolean;
}

export interface Typed {
  text: string;
  at: number;
}

const TYPE_AHEAD_MS = 800;
const LIST_GAP = 4;
const LIST_ROOM = 220;

export function optionText(option: SelectOption): string {
  return option.text ?? (typeof option.label === "string" ? option.label : option.value);
}

export function enabledIndices(options: readonly { disabled?: boolean }[]): number[] {
  return options.flatMap((option, index) => (option.disabled ? [] : [index]));
}

/** The enabled index `step` places away, around both ends; `outside` answers when `from` isn't enabled. */
export function stepFrom(enabled: readonly number[], from: number, step: number, outside: number | undefined) {
  const position = enabled.indexOf(from);
  if (position === -1) return outside;
  return enabled[(position + step + enabled.length) % enabled.length];
}

/** Letters typed soon after another search together; a late one starts a new search. */
export function typeAhead(
  options: readonly SelectOption[],
  typed: Typed,
  character: string,
  now: number,
): { typed: Typed; match: number | undefined } {
  const text = now - typed.at > TYPE_AHEAD_MS ? character : typed.text + character;
  const match = enabledIndices(options).find((index) =>
    optionText(options[index]!).toLowerCase().startsWith(text.toLowerCase()),
  );
  return { typed: { text, at: now }, match };
}

/** Below the trigger, or above it when the room below is short and there is more above. */
export function placeList(trigger: { top: number; bottom: number; left: number; width: number }, windowHeight: number) {
  const below = windowHeight - trigger.bottom;
  const side =
    below < LIST_ROOM && trigger.top > below
      ? { bottom: Math.max(0, windowHeight - trigger.top + LIST_GAP), maxHeight: trigger.top - 2 * LIST_GAP }
      : { top: trigger.bottom + LIST_GAP, maxHeight: below - 2 * LIST_GAP };
  return { ...side, left: trigger.left, minWidth: trigger.width };
}
