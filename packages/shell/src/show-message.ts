import { runZenity } from "./desktop/run-zenity.ts";
import type { MessageBox } from "./shell.ts";
import type { OwnWindow } from "./window.ts";

/** Asks in the window, where there is one: it takes the keyboard, follows the theme and works unseen as well. */
export async function showMessage(
  box: MessageBox,
  window: OwnWindow | undefined,
  visible: boolean,
  log: (line: string) => void,
): Promise<number> {
  if (window) {
    void window.focus();
    const answer = await window.askPerson(box);
    if (answer) return answer.button;
  }
  const answer = visible ? await askWithZenity(box) : null;
  if (answer !== null) return answer;
  log(`[shell] nobody could be asked "${box.message}": answered "${box.buttons[box.cancelId]}"`);
  return box.cancelId;
}

async function askWithZenity(box: MessageBox): Promise<number | null> {
  const others = box.buttons.map((_, index) => index).filter((index) => index !== box.cancelId);
  const [accept = box.cancelId, ...extra] = others;
  const label = (index: number): string => box.buttons[index] ?? "";
  const answer = await runZenity([
    "--question",
    "--no-markup",
    `--title=${box.title}`,
    `--text=${[box.message, box.detail].filter(Boolean).join("\n\n")}`,
    `--ok-label=${label(accept)}`,
    `--cancel-label=${label(box.cancelId)}`,
    ...extra.map((index) => `--extra-button=${label(index)}`),
    ...(box.defaultId === box.cancelId ? ["--default-cancel"] : []),
  ]);
  if (!answer) return null;
  if (answer.accepted) return accept;
  // An extra button ends like a no, with its label as text.
  return extra.find((index) => label(index) === answer.text) ?? box.cancelId;
}
