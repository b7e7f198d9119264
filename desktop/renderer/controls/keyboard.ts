interface ComposingEvent {
  isComposing?: boolean;
  keyCode?: number;
}

/** True while an input method composes text: its keys are no commands. Old engines only set code 229. */
export function isComposing(event: ComposingEvent): boolean {
  return event.isComposing === true || event.keyCode === 229;
}

export function isEscape(event: ComposingEvent & { key: string }): boolean {
  return event.key === "Escape" && !isComposing(event);
}

/** True when the focus came by keyboard, so that its ring is drawn. */
export function isFocusVisible(target: unknown): boolean {
  if (!(target instanceof Element)) return false;
  try {
    return target.matches(":focus-visible");
  } catch {
    return true;
  }
}
