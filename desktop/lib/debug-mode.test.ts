/*
 * Checks how log lines are formed and copied, without a log file: the tees write into an array
 * instead. Covered are the brain's JSON lines, the splitting of streamed text into lines, and the
 * consoles of the desktop and of a page. Timestamps are either fixed through the entry's own time
 * or stripped before comparing.
 */
import { EventEmitter } from "node:events";
import type { ShellWindow } from "@zova/shell/shell";
import { expect, test, vi } from "vitest";
import { createLineSplitter, formatBrainLine, installMainConsoleTee, installRendererConsoleTee } from "./debug-mode.ts";

test("the brain's lines", () => {
  // Level 50 becomes ERROR and time 0 the epoch. pid, hostname and v are left out, and the other
  // fields follow the message as key=value.
  const entry = { level: 50, time: 0, pid: 1, hostname: "h", v: 1, msg: "boom", code: "E1", at: { line: 3 } };
  expect(formatBrainLine(JSON.stringify(entry))).toBe(
    '1970-01-01T00:00:00.000Z [brain:ERROR] boom code=E1 at={"line":3}',
  );
  expect(formatBrainLine('{"level":35,"time":0}')).toBe("1970-01-01T00:00:00.000Z [brain:35] ");
  // 1e99 is beyond what a Date can hold, so the current time is used and the pattern leaves the
  // date open. Without a level the line counts as INFO.
  expect(formatBrainLine('{"time":1e99,"msg":"x","apiToken":"q1w2e3r4t5"}')).toMatch(
    /Z \[brain:INFO\] x apiToken=\[redacted\]$/,
  );
  expect(formatBrainLine("  {half ")).toBe("[brain] {half");
  expect(formatBrainLine("   ")).toBeUndefined();
});

test("lines come whole, blank ones never, and a line without an end is cut", () => {
  const lines: string[] = [];
  const split = createLineSplitter((line) => lines.push(line));
  split("fir");
  // Completes "first", drops the blank line and keeps "thi" until its end arrives.
  split("st\n\nthi");
  expect(lines).toEqual(["first"]);
  split("rd\n");
  // Longer than the 65,536 characters kept for an unfinished line, so it is handed on at once
  // without a newline.
  split("x".repeat(70_000));
  expect(lines.slice(1).map((line) => line.length)).toEqual([5, 70_000]);
});

test("the consoles of the desktop and of a page are copied in one form", () => {
  const written: string[] = [];
  // Replaced before the tee is installed, so the tee takes this mock for the original. It
  // therefore sees both warnings, while only the first is copied.
  const print = vi.spyOn(console, "warn").mockImplementation(() => {});
  const restore = installMainConsoleTee((text) => written.push(text));
  console.warn("a", new TypeError("b"), { c: 1 }, undefined);
  restore();
  console.warn("not copied");
  expect(print).toHaveBeenCalledTimes(2);
  print.mockRestore();

  const page = new EventEmitter();
  installRendererConsoleTee(page as unknown as ShellWindow, (text) => written.push(text));
  // A message without text leaves no line.
  page.emit("console", { level: "error", text: "", source: "", line: 0 });
  page.emit("console", { level: "error", text: "broken", source: "https://app/index.html", line: 12 });

  expect(written.map((text) => text.replace(/^\S+Z /, ""))).toEqual([
    '[main:warn] a TypeError: b {"c":1} undefined\n',
    "[renderer:error] broken (index.html:12)\n",
  ]);
});
