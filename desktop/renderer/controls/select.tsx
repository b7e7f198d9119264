/*
 * Shows the chosen option on a button and offers the options in a listbox in the top layer. The
 * focus stays on the button while the list is open: keys change `active`, and
 * `aria-activedescendant` names that option. `handleKeyDown` asks `closedListKey` or `openListKey`
 * for an action and prevents the browser's own before running it. `choose` closes the list and
 * reports a new value, while the owner keeps the value itself. Effects place the list, close it on
 * an outside press and keep the active option in view.
 */
import {
  type ComponentProps,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { cn } from "./cn.ts";
import { ChevronGlyph, TickGlyph } from "./icons.tsx";
import { enabledIndices, optionText, placeList, type SelectOption, stepFrom, typeAhead } from "./option-list.ts";
import { showInTopLayer } from "./top-layer.ts";

export type { SelectOption } from "./option-list.ts";

export interface SelectProps extends Omit<ComponentProps<"button">, "value"> {
  value: string;
  onValueChange: (value: string) => void;
  options: readonly SelectOption[];
  placeholder?: ReactNode;
  controlSize?: "sm";
}

export function Select(props: SelectProps) {
  const { value, onValueChange, options, placeholder, controlSize, className, ...trigger } = props;
  // Taken out of `rest` because the component's own handlers call the caller's first; `className`
  // goes to the wrapper, not the button.
  const { disabled, onKeyDown, onClick, ...rest } = trigger;
  const listId = useId();
  const triggerElement = useRef<HTMLButtonElement>(null);
  const listElement = useRef<HTMLDivElement>(null);
  // Kept in a ref, as the letters typed so far are not drawn. With `at` 0 the first key starts a
  // new search.
  const typed = useRef({ text: "", at: 0 });
  const [open, setOpen] = useState(false);
  // Index into `options`, not into `enabled`; -1 means no option is active.
  const [active, setActive] = useState(-1);
  const [position, setPosition] = useState<ReturnType<typeof placeList>>();

  const enabled = enabledIndices(options);
  const selected = options.findIndex((option) => option.value === value);

  const close = (refocus: boolean) => {
    setOpen(false);
    setActive(-1);
    if (refocus) triggerElement.current?.focus();
  };
  const openAt = (edge: "first" | "last") => {
    setOpen(true);
    // Starts at the chosen option when it is enabled. Otherwise, with 1 and 3 enabled, "first"
    // gives 1 and "last" gives 3; with none enabled it is -1.
    setActive(enabled.includes(selected) ? selected : ((edge === "last" ? enabled.at(-1) : enabled[0]) ?? -1));
  };
  const choose = (index: number, refocus: boolean) => {
    close(refocus);
    const option = options[index];
    // An index of -1 finds no option, and a disabled or already chosen one isn't reported, so the
    // list just closes.
    if (option && !option.disabled && option.value !== value) onValueChange(option.value);
  };
  const activate = (index: number | undefined) => {
    // A search without a match leaves the active option where it was.
    if (index !== undefined) setActive(index);
  };

  const handleKeyDown = (event: KeyboardEvent<HTMLButtonElement>) => {
    onKeyDown?.(event);
    if (event.defaultPrevented || disabled) return;
    const action = open ? openListKey(event) : closedListKey(event.key);
    if (!action) return;
    // Without this Enter would also click the button and toggle the list again. It also tells the
    // Escape listeners of a popover or modal around it that the key is used.
    event.preventDefault();
    action();
  };
  const closedListKey = (key: string) => {
    if (key === "ArrowUp") return () => openAt("last");
    if (["Enter", " ", "ArrowDown"].includes(key)) return () => openAt("first");
  };
  const openListKey = (event: KeyboardEvent) => {
    switch (event.key) {
      case "Escape":
        return () => close(true);
      case "ArrowDown":
        return () => activate(stepFrom(enabled, active, 1, enabled[0]));
      case "ArrowUp":
        return () => activate(stepFrom(enabled, active, -1, enabled.at(-1)));
      case "Home":
        return () => activate(enabled[0]);
      case "End":
        return () => activate(enabled.at(-1));
      case "Enter":
      // Space chooses, so it never becomes part of a typed search.
      case " ":
        return () => choose(active, true);
      case "Tab":
        // Runs here rather than as a returned action, so that Tab isn't prevented.
        choose(active, false); // The focus moves on by itself.
        return;
      default:
        // Named keys such as "Shift" are longer than one character, and shortcuts aren't letters
        // to search for.
        if (event.key.length > 1 || event.metaKey || event.ctrlKey || event.altKey) return;
        return () => {
          // Typing "b" and then "e" 500 ms later searches for "be"; after 900 ms it searches for
          // "e" alone.
          const found = typeAhead(options, typed.current, event.key, Date.now());
          typed.current = found.typed;
          activate(found.match);
        };
    }
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: more or fewer options change the list's size.
  useLayoutEffect(() => {
    // Runs before the browser paints, so the list doesn't first show unplaced.
    if (!open) return;
    const place = () => {
      const box = triggerElement.current?.getBoundingClientRect();
      if (box) setPosition(placeList(box, window.innerHeight));
    };
    place();
    window.addEventListener("resize", place);
    // Scroll events of elements don't bubble; capturing also hears those of scrolling ancestors of
    // the trigger.
    document.addEventListener("scroll", place, true);
    return () => {
      window.removeEventListener("resize", place);
      document.removeEventListener("scroll", place, true);
    };
  }, [open, options.length]);

  useEffect(() => {
    if (!open) return;
    const onMouseDown = (event: MouseEvent) => {
      const target = event.target as Node;
      // The parent is the wrapper around button and list, so presses on either pass.
      if (triggerElement.current?.parentElement?.contains(target)) return;
      setOpen(false);
      setActive(-1);
    };
    document.addEventListener("mousedown", onMouseDown, true);
    return () => document.removeEventListener("mousedown", onMouseDown, true);
  }, [open]);

  useEffect(() => {
    // Options are the list's direct children in order, and the note for an empty list appears only
    // without options, so the indices match.
    if (open && active >= 0) listElement.current?.children[active]?.scrollIntoView({ block: "nearest" });
  }, [open, active]);

  return (
    <span className={cn("ui-select", controlSize === "sm" && "ui-select--sm", className)} data-ui-select="">
      <button
        {...rest}
        ref={triggerElement}
        type="button"
        role="combobox"
        className="ui-select__trigger"
        disabled={disabled}
        aria-haspopup="listbox"
        aria-expanded={open}
        aria-controls={open ? listId : undefined}
        aria-activedescendant={open && active >= 0 ? `${listId}-opt-${active}` : undefined}
        data-placeholder={selected === -1 ? "" : undefined}
        data-value={value}
        onKeyDown={handleKeyDown}
        onClick={(event) => {
          onClick?.(event);
          if (event.defaultPrevented) return;
          if (open) close(false);
          else openAt("first");
        }}
      >
        <span className="ui-select__value">{options[selected]?.label ?? placeholder ?? "Select…"}</span>
        <ChevronGlyph size={13} className="ui-select__chevron" />
      </button>
      {open && (
        <div
          ref={(element) => {
            listElement.current = element;
            showInTopLayer(element);
          }}
          popover="manual"
          id={listId}
          role="listbox"
          className="ui-select__listbox glass-surface"
          data-material="float"
          style={position}
          onMouseDown={(event) => event.preventDefault()}
        >
          {options.length === 0 && (
            <p className="ui-select__empty" role="presentation">
              Nothing to choose here yet.
            </p>
          )}
          {options.map((option, index) => (
            // biome-ignore lint/a11y/useFocusableInteractive lint/a11y/useKeyWithClickEvents: the trigger takes the keys.
            <div
              key={option.value}
              id={`${listId}-opt-${index}`}
              role="option"
              className="ui-select__option"
              aria-selected={index === selected}
              aria-disabled={option.disabled || undefined}
              data-active={index === active ? "" : undefined}
              data-value={option.value}
              title={optionText(option)}
              onClick={() => choose(index, true)}
              onPointerEnter={() => {
                // The pointer and the keys share `active`, and both skip disabled options.
                if (!option.disabled) setActive(index);
              }}
            >
              <span className="ui-select__tick">{index === selected && <TickGlyph size={12} />}</span>
              <span className="ui-select__option-label">{option.label}</span>
            </div>
          ))}
        </div>
      )}
    </span>
  );
}
