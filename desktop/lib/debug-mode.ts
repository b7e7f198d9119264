import { basename, join } from "node:path";
import { messageOf } from "@zova/client/message-of";
import { parseJson } from "@zova/client/parse-json";
import { redactedTail } from "@zova/core/redact";
import type { ShellWindow } from "@zova/shell/shell";
import { createLogSink, logMaxBytesFromEnv } from "./log-sink.ts";

const DEBUG_LINE_MAX_CHARS = 4000;
const PARTIAL_LINE_MAX_CHARS = 65_536;
const CONSOLE_METHODS = ["log", "warn", "error", "info", "debug"] as const;

export interface DebugMode {
  /** To the terminal that started the desktop, and to desktop.log. */
  debugLine(text: string): void;
  /** Echoes a child's output, line by line; absent outside debug mode, so that nothing is copied for nobody. */
  childTee(format: (line: string) => string | undefined): ((text: string) => void) | undefined;
  /** Copies what the window's page says on its console to desktop.log. */
  watchConsole(window: ShellWindow): void;
}

/** With `ZOVA_DEBUG=1` everything that the desktop and its pages say on their consoles goes to desktop.log too. */
export function startDebugMode(env: NodeJS.ProcessEnv, dataDir: string): DebugMode {
  if (env.ZOVA_DEBUG !== "1") return { debugLine() {}, childTee: () => undefined, watchConsole() {} };

  const sink = createLogSink({ file: desktopLogPath(dataDir), maxBytes: logMaxBytesFromEnv(env) });
  const write = (text: string) => void sink.write(text);
  const debugLine = (text: string) => {
    process.stdout.write(text);
    write(text);
  };
  installMainConsoleTee(write);
  return {
    debugLine,
    childTee: (format) =>
      createLineSplitter((line) => {
        const text = format(line);
        if (text !== undefined) debugLine(`${text}\n`);
      }),
    watchConsole: (window) => installRendererConsoleTee(window, write),
  };
}

export function desktopLogPath(dataDir: string): string {
  return join(dataDir, "logs", "desktop.log");
}

/** For every log line made of a text from outside. */
export function safeLine(text: string): string {
  return redactedTail(text, DEBUG_LINE_MAX_CHARS);
}

/** Why something failed, for a log line. */
export function safeReason(error: unknown): string {
  return safeLine(messageOf(error));
}

export function formatDebugLine(source: string, text: string, now = new Date()): string {
  return `${now.toISOString()} [${source}] ${safeLine(text)}`;
}

/** Answers the function that gives the console back. */
export function installMainConsoleTee(write: (text: string) => void): () => void {
  const originals = CONSOLE_METHODS.map((method) => [method, console[method]] as const);
  for (const [method, original] of originals) {
    console[method] = (...values: unknown[]) => {
      original.apply(console, values);
      write(`${formatDebugLine(`main:${method}`, values.map(rendered).join(" "))}\n`);
    };
  }
  return () => {
    for (const [method, original] of originals) console[method] = original;
  };
}

export function installRendererConsoleTee(window: Pick<ShellWindow, "on">, write: (text: string) => void): void {
  window.on("console", ({ level, text, source, line }) => {
    if (!text) return;
    const place = source && ` (${basename(source)}${line ? `:${line}` : ""})`;
    write(`${formatDebugLine(`renderer:${level}`, `${text}${place}`)}\n`);
  });
}

const BRAIN_LEVELS: Record<number, string> = {
  10: "TRACE",
  20: "DEBUG",
  30: "INFO",
  40: "WARN",
  50: "ERROR",
  60: "FATAL",
};

/** The brain writes one JSON object a line, and sometimes plain text. */
export function formatBrainLine(line: string): string | undefined {
  const text = line.trim();
  if (!text) return undefined;
  const entry = parsedEntry(text);
  if (!entry) return `[brain] ${safeLine(text)}`;

  const { level, time, msg, pid: _pid, hostname: _hostname, v: _v, ...extras } = entry;
  const levelName = typeof level === "number" ? (BRAIN_LEVELS[level] ?? String(level)) : "INFO";
  const written = new Date(typeof time === "number" ? time : Date.now());
  const at = Number.isNaN(written.getTime()) ? new Date() : written;
  const message = typeof msg === "string" ? msg : "";
  const details = Object.entries(extras).map(([key, value]) => ` ${key}=${rendered(value)}`);
  return `${at.toISOString()} [brain:${levelName}] ${safeLine(message + details.join(""))}`;
}

/** Takes text as it comes and hands on whole lines; blank ones are dropped. */
export function createLineSplitter(onLine: (line: string) => void): (text: string) => void {
  let partial = "";
  return (text) => {
    const lines = (partial + text).split("\n");
    partial = lines.pop() ?? "";
    if (partial.length > PARTIAL_LINE_MAX_CHARS) {
      lines.push(partial);
      partial = "";
    }
    for (const line of lines) if (line.trim()) onLine(line);
  };
}

function parsedEntry(text: string): Record<string, unknown> | undefined {
  return text.startsWith("{") ? (parseJson(text) as Record<string, unknown> | undefined) : undefined;
}

function rendered(value: unknown): string {
  if (typeof value === "string") return value;
  if (value instanceof Error) return `${value.name}: ${value.message}`;
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return Object.prototype.toString.call(value);
  }
}
