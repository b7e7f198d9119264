import type { MessageBox } from "../shell.ts";

/** What a page tells the main process: JSON texts through a binding that only the script before the page holds. */
export type FromPage =
  | ["request", id: number, channel: string, args: Packed]
  | ["send", channel: string, args: Packed]
  | ["frame", port: number, frame: unknown]
  | ["closePort", port: number]
  | ["event", name: PageEvent];

export type PageEvent = "focus" | "blur" | "closeTab";

/** Arguments each in a list of their own, because JSON has no `undefined`: an empty list stands for it. */
export type Packed = readonly (readonly [] | readonly [unknown])[];

/** What the main process calls in a page, by evaluating `zovaReceiver.…(…)`. */
export interface PageReceiver {
  answer(id: number, value?: unknown): void;
  refuse(id: number, message: string): void;
  push(channel: string, value: unknown, port?: number): void;
  frames(port: number, frames: readonly unknown[]): void;
  closePort(port: number): void;
  askPerson(box: PageMessageBox): Promise<PersonAnswer>;
}

export interface PageMessageBox extends MessageBox {
  /** Asks for a line of text too; this one stands there at first. */
  entry?: string;
}

export interface PersonAnswer {
  button: number;
  text: string;
}
