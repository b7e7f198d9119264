/*
 * Draws a trigger and, while `open` is true, a dialog or menu in the top layer. The owner holds
 * the open state: a click, an outside press, Escape or Tab in a menu only asks for a change
 * through `onOpenChange`. The document listeners live only while it is open. A menu also moves the
 * focus among its enabled items with the arrow keys, Home and End.
 */
import { type KeyboardEvent, type ReactElement, type ReactNode, type Ref, useEffect, useId, useRef } from "react";
import { cn } from "./cn.ts";
import { isEscape } from "./keyboard.ts";
import { stepFrom } from "./option-list.ts";
import { FOCUSABLE } from "./tabbables.ts";
import { showInTopLayer } from "./top-layer.ts";

export interface PopoverTrigger {
  ref: Ref<HTMLButtonElement>;
  onClick: () => void;
  "aria-expanded": boolean;
  "aria-controls": string;
  "aria-haspopup": "dialog" | "menu";
}

export interface PopoverProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** Draws the trigger with these attributes. */
  trigger: (attributes: PopoverTrigger) => ReactElement;
  children: ReactNode;
  label: string;
  align?: "start" | "end";
  /** A menu holds elements of role "menuitem" (`MenuItem`) and takes the arrow keys. */
  role?: "dialog" | "menu";
  className?: string;
}

export function Popover(props: PopoverProps) {
  const { open, onOpenChange, trigger, children, label, align, role = "dialog", className } = props;
  const id = useId();
  const anchor = useRef<HTMLSpanElement>(null);
  const triggerElement = useRef<HTMLButtonElement>(null);
  const surface = useRef<HTMLDivElement>(null);
  // Holds the latest callback for the document listeners. As a dependency of the effect below, a
  // new function on each render would run it again and throw a menu's focus back to its first
  // item.
  const change = useRef(onOpenChange);
  useEffect(() => {
    change.current = onOpenChange;
  });

  useEffect(() => {
    if (!open) return;
    // The ref has shown the surface by now, so the item can take the focus; a dialog gets none
    // from here.
    if (role === "menu") menuItems(surface.current)[0]?.focus();
    const onPointerDown = (event: PointerEvent) => {
      const target = event.target as Element;
      // The anchor contains both trigger and surface. A press on the trigger must pass, or it
      // would close here and the click would open it again.
      if (anchor.current?.contains(target)) return;
      change.current(false);
      if (target.closest(FOCUSABLE)) return;
      // After the press the browser has moved the focus; give it back only when nobody took it.
      setTimeout(() => {
        if (!document.activeElement || document.activeElement === document.body) triggerElement.current?.focus();
      });
    };
    const onKeyDown = (event: globalThis.KeyboardEvent) => {
      if (!isEscape(event) || event.defaultPrevented) return;
      event.preventDefault();
      change.current(false);
      triggerElement.current?.focus();
    };
    document.addEventListener("pointerdown", onPointerDown);
    document.addEventListener("keydown", onKeyDown);
    return () => {
      document.removeEventListener("pointerdown", onPointerDown);
      document.removeEventListener("keydown", onKeyDown);
    };
  }, [open, role]);

  const onMenuKey = (event: KeyboardEvent) => {
    // Not prevented, so the browser still moves the focus on.
    if (event.key === "Tab") return onOpenChange(false);
    const items = menuItems(surface.current);
    const all = items.map((_, index) => index);
    // This is -1 when no item has the focus; the arrows then enter at the first or last item.
    const at = items.indexOf(document.activeElement as HTMLElement);
    const target = {
      ArrowDown: () => stepFrom(all, at, 1, 0),
      ArrowUp: () => stepFrom(all, at, -1, items.length - 1),
      Home: () => 0,
      End: () => items.length - 1,
    }[event.key];
    if (!target) return;
    event.preventDefault();
    items[target() ?? 0]?.focus();
  };

  return (
    <span ref={anchor} className="ui-popover-anchor">
      {trigger({
        ref: triggerElement,
        onClick: () => onOpenChange(!open),
        "aria-expanded": open,
        "aria-controls": id,
        "aria-haspopup": role,
      })}
      {open && (
        // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useAriaPropsSupportedByRole: its role is a dialog or a menu.
        <div
          ref={(element) => {
            // An inline ref runs again on each render, with null and then the element;
            // `showInTopLayer` skips null and a surface that is already open.
            surface.current = element;
            showInTopLayer(element);
          }}
          popover="manual"
          id={id}
          role={role}
          aria-label={label}
          className={cn("glass-surface ui-popover", align === "end" && "ui-popover--end", className)}
          data-material="float"
          onKeyDown={role === "menu" ? onMenuKey : undefined}
        >
          {children}
        </div>
      )}
    </span>
  );
}

/**
 * Read from the document at each call, so items added or disabled since then count; no menu gives
 * an empty list.
 */
function menuItems(menu: HTMLElement | null): HTMLElement[] {
  const enabled = '[role="menuitem"]:not([aria-disabled="true"], :disabled)';
  return [...(menu?.querySelectorAll<HTMLElement>(enabled) ?? [])];
}
