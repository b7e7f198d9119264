/*
 * Builds a modal dialog in a closed shadow root, shows it, and resolves with the index of the
 * pressed button and the text of the input. A click, Enter by way of the form's submit button, and
 * the dialog's cancel event all end in one function, which takes the key listener and the host
 * element away again. `defaultId` and `cancelId` are indexes into the list of buttons.
 */
import type { PageMessageBox, PersonAnswer } from "./wire.ts";

/**
 * A modal question over whatever the page shows, out of reach of its styles and scripts.
 * Runs in the page: everything it uses is inside it, because only its source text gets there.
 */
export function askPerson(box: PageMessageBox): Promise<PersonAnswer> {
  // Lies in the shadow root beside the dialog, so bare selectors such as `p` and `div` touch
  // nothing of the page.
  const style = `
    :host { all: initial; }
    dialog {
      box-sizing: border-box; width: min(440px, calc(100vw - 32px)); padding: 20px; border: 1px solid var(--line); border-radius: 12px;
      --ground: #fff; --text: #1d1d20; --quiet: #5c5c66; --line: #d5d5dc; --accent: #2f5fd0;
      color: var(--text); background: var(--ground); box-shadow: 0 16px 48px rgb(0 0 0 / 35%); font: 14px/1.45 system-ui, sans-serif;
    }
    @media (prefers-color-scheme: dark) {
      dialog { --ground: #232328; --text: #f0f0f3; --quiet: #b3b3bd; --line: #45454e; --accent: #8fb0ff; }
    }
    dialog::backdrop { background: rgb(0 0 0 / 40%); }
    h2 { margin: 0 0 6px; font-size: 16px; line-height: 1.3; }
    p { margin: 0; color: var(--quiet); white-space: pre-wrap; overflow-wrap: anywhere; }
    div { display: flex; flex-wrap: wrap; justify-content: end; gap: 8px; margin-top: 20px; }
    input {
      box-sizing: border-box; width: 100%; margin-top: 14px; padding: 8px 10px; border: 1px solid var(--line); border-radius: 8px;
      color: inherit; background: transparent; font: inherit;
    }
    button {
      padding: 7px 14px; border: 1px solid var(--line); border-radius: 8px; color: inherit; background: transparent; font: inherit; cursor: default;
    }
    button:hover { background: color-mix(in srgb, var(--text) 8%, transparent); }
    :is(button, input):focus-visible { outline: 2px solid var(--accent); outline-offset: 2px; }`;

  // Sets `textContent`, so markup in a message or a label shows as plain characters.
  const element = <K extends keyof HTMLElementTagNameMap>(tag: K, text = "", id = ""): HTMLElementTagNameMap[K] =>
    Object.assign(document.createElement(tag), { textContent: text, id });

  const host = document.createElement("zova-message-box");
  const dialog = element("dialog");
  dialog.role = "alertdialog";
  dialog.ariaLabel = box.title;
  dialog.setAttribute("aria-describedby", "message detail");
  const buttons = box.buttons.map((label, index) =>
    // Enter in the line of text presses the one that submits.
    Object.assign(element("button", label), { type: index === box.defaultId ? "submit" : "button" }),
  );
  const row = element("div");
  row.append(...buttons);
  // Made even when no line of text is asked for, because the answer reads its value; it then stays
  // out of the form and gives an empty text.
  const entry = Object.assign(element("input"), { value: box.entry ?? "", ariaLabel: box.message, spellcheck: false });
  const form = Object.assign(element("form"), { method: "dialog" });
  form.append(...(box.entry === undefined ? [] : [entry]), row);
  dialog.append(element("h2", box.message, "message"), element("p", box.detail, "detail"), form);
  host.attachShadow({ mode: "closed" }).append(element("style", style), dialog);

  return new Promise((resolve) => {
    // The page's shortcuts rest while it is asked, and no dialog of the page takes the focus back.
    const keepKeys = (event: KeyboardEvent): void => {
      event.stopImmediatePropagation();
      // Function keys don't count as typing, so F5 is refused even while a line of text is asked
      // for.
      const isTyping = box.entry !== undefined && !/^F\d+$/.test(event.key);
      if (!isTyping && !["Tab", "Enter", " ", "Escape"].includes(event.key)) event.preventDefault();
    };
    const answer = (button: number): void => {
      removeEventListener("keydown", keepKeys, true);
      dialog.close();
      host.remove();
      resolve({ button, text: entry.value });
    };
    buttons.forEach((button, index) => {
      button.addEventListener("click", () => answer(index));
    });
    dialog.addEventListener("cancel", (event) => {
      // The dialog would close by itself here; `answer` has to do it, together with the cleaning
      // up.
      event.preventDefault();
      answer(box.cancelId);
    });
    addEventListener("keydown", keepKeys, true);
    document.documentElement.append(host);
    // Throws for a dialog that isn't in the document, so the host is appended first.
    dialog.showModal();
    if (box.entry === undefined) buttons[box.defaultId]?.focus();
    else entry.select();
  });
}
