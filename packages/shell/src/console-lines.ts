import type { Session } from "./chromium-pipe.ts";
import type { WindowEvents } from "./shell.ts";

type Line = WindowEvents["console"];

const LEVELS: Record<string, Line["level"]> = {
  debug: "debug",
  verbose: "debug",
  warning: "warning",
  error: "error",
  assert: "error",
};

/** Chromium warns about our page's own sandbox on every load. */
const EXPECTED = /can escape its sandboxing/;

/** What the page, its errors and the browser's checks of it write to the console. */
export function readConsole(session: Session, write: (line: Line) => void): void {
  const levelOf = (type: string): Line["level"] => LEVELS[type] ?? "info";
  session.on("Runtime.consoleAPICalled", ({ type, args, stackTrace }) => {
    // Objects carry no value but a description, and `undefined` has neither, so its type stands
    // in: "a", 5 and undefined give "a 5 undefined".
    const text = args.map((arg) => String(arg.value ?? arg.description ?? arg.type)).join(" ");
    const place = stackTrace?.callFrames[0];
    // The protocol counts these lines from 0, so 4 becomes 5; without a stack, -1 becomes 0.
    write({ level: levelOf(type), text, source: place?.url ?? "", line: (place?.lineNumber ?? -1) + 1 });
  });
  session.on("Runtime.exceptionThrown", ({ exceptionDetails: details }) => {
    const text = details.exception?.description ?? details.text;
    write({ level: "error", text, source: details.url ?? "", line: details.lineNumber + 1 });
  });
  session.on("Log.entryAdded", ({ entry }) => {
    if (EXPECTED.test(entry.text)) return;
    write({ level: levelOf(entry.level), text: entry.text, source: entry.url ?? "", line: entry.lineNumber ?? 0 });
  });
}
