/*
 * A modal list of commands, filtered while typing and run by key or click. `CommandPalette` mounts
 * `OpenPalette` only while open, so the query and the selection start afresh each time.
 * `matchingCommands` turns the query into the shown lines, and the arrow keys and the pointer move
 * one shared index over them. That index drives the highlight, the scrolling and the line that
 * Enter runs.
 */
import { type KeyboardEvent, useEffect, useId, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { IconSearch } from "../controls/icons.tsx";
import { isComposing } from "../controls/keyboard.ts";
import { Modal } from "../controls/modal.tsx";
import { matchingCommands } from "./matching-commands.ts";
import { shortcutKey } from "./shortcut-catalog.ts";
import "./command-palette.css";

export interface PaletteCommand {
  id: string;
  label: string;
  /** Shown at the end of the line: its keys, or the group it belongs to. */
  hint?: string;
  /**
   * A disabled command is left out of the list, not shown greyed.
   */
  disabled?: boolean;
  /** One of many: it shows once something was typed. */
  searchOnly?: boolean;
  run: () => void;
}

export interface CommandPaletteProps {
  open: boolean;
  commands: readonly PaletteCommand[];
  /**
   * When given, the list gets one more command at its end, which opens the shortcuts.
   */
  onOpenShortcuts?: () => void;
  onClose: () => void;
}

export function CommandPalette({ open, ...rest }: CommandPaletteProps) {
  return open && <OpenPalette {...rest} />;
}

function OpenPalette({ commands, onOpenShortcuts, onClose }: Omit<CommandPaletteProps, "open">) {
  const list = useRef<HTMLDivElement>(null);
  const listId = useId();
  const [query, setQuery] = useState("");
  const [selected, setSelected] = useState(0);

  const items = matchingCommands(commands, query, onOpenShortcuts);
  // The list may have shrunk under the selection.
  const at = Math.min(selected, items.length - 1);

  // Without a match `at` is -1, there is no such child, and nothing scrolls.
  useEffect(() => {
    list.current?.children[at]?.scrollIntoView({ block: "nearest" });
  }, [at]);

  // Enter on an empty list passes undefined: the palette then stays open with what was typed.
  const run = (command: PaletteCommand | undefined) => {
    if (!command) return;
    // Closing gives the focus back first, so that the command can move it.
    flushSync(onClose);
    command.run();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method composes text, Enter and the arrows belong to it.
    if (isComposing(event.nativeEvent)) return;
    // Keyed by `event.key`, with the names taken from the catalog. Steps stop at the ends and
    // don't wrap: of three lines, next from 2 stays at 2 and previous from 0 stays at 0. A key
    // without an action goes on to the input untouched.
    const action = {
      [shortcutKey("palette.next")]: () => setSelected(Math.min(at + 1, items.length - 1)),
      [shortcutKey("palette.previous")]: () => setSelected(Math.max(at - 1, 0)),
      [shortcutKey("palette.run")]: () => run(items[at]),
    }[event.key];
    if (!action) return;
    event.preventDefault();
    action();
  };

  return (
    <Modal
      onClose={onClose}
      scrimClassName="command-palette-scrim"
      className="command-palette"
      aria-label="Command palette"
      onKeyDown={onKeyDown}
    >
      <div className="command-palette-field">
        <IconSearch size={16} />
        <input
          role="combobox"
          aria-label="Command palette filter"
          aria-expanded="true"
          aria-controls={listId}
          aria-activedescendant={items[at] && `cmd-${items[at].id}`}
          placeholder="Type a command…"
          spellCheck={false}
          value={query}
          onChange={(event) => {
            setQuery(event.target.value);
            // Another query makes another list, where the old index would point at an unrelated
            // line.
            setSelected(0);
          }}
        />
      </div>
      <div ref={list} id={listId} role="listbox" aria-label="Commands" className="command-palette-list" tabIndex={-1}>
        {items.map((command, index) => (
          // biome-ignore lint/a11y/useFocusableInteractive lint/a11y/useKeyWithClickEvents: the filter keeps the focus and takes the keys.
          <div
            key={command.id}
            id={`cmd-${command.id}`}
            role="option"
            aria-selected={index === at}
            className="command-palette-item"
            onPointerMove={() => setSelected(index)}
            onClick={() => run(command)}
          >
            <span className="command-palette-label">{command.label}</span>
            {command.hint && <small className="command-palette-hint">{command.hint}</small>}
          </div>
        ))}
      </div>
      {items.length === 0 && <p className="command-palette-empty">No matching command.</p>}
    </Modal>
  );
}
