/*
 * Drives the desk's appearance with a fake theme, fake windows and fake timers. openDesk hands out
 * the levers: `system` is the very object that the desk reads, systemChanged calls the listener it
 * registered, and windows are event emitters with mocked methods. The tests cover when a window is
 * shown and which windows hear of a theme change.
 */
import { EventEmitter } from "node:events";
import type { ShellWindow, Theme } from "@zova/shell/shell";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createDeskAppearance } from "./desk-appearance.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function openDesk() {
  const system = { systemDark: false, reducedTransparency: false };
  // Replaced once the desk subscribes. systemChanged looks it up at each call, so it reaches the
  // desk's listener.
  let changed = () => {};
  const theme = Object.assign(system, {
    onChange: (listener: () => void) => {
      changed = listener;
      return () => {};
    },
  }) satisfies Theme;
  const desk = createDeskAppearance(theme);
  const openWindow = (id: number) => {
    // The desk chains .catch on show and setThemeOverride, so both mocks have to return promises.
    const window = Object.assign(new EventEmitter(), {
      id,
      push: vi.fn(),
      show: vi.fn(async () => {}),
      setThemeOverride: vi.fn(async () => {}),
    });
    desk.track(window as unknown as ShellWindow);
    return window;
  };
  return { desk, system, openWindow, systemChanged: () => changed() };
}

test("a window is shown when its page has the theme and it is ready, in either order", () => {
  const { desk, openWindow } = openDesk();
  const [quick, slow] = [openWindow(1), openWindow(2)];
  desk.read(1);
  expect(quick.show).not.toHaveBeenCalled();
  quick.emit("ready");
  slow.emit("ready");
  expect(quick.show).toHaveBeenCalledOnce();
  expect(slow.show).not.toHaveBeenCalled();
  // "system" is already the source, so nothing changes, yet the call counts as the page's report
  // and shows the window.
  desk.apply("system", 2);
  // The fallback timer was cleared when the window was shown. Neither it nor the second report
  // below may show the window again.
  vi.runAllTimers();
  desk.read(2);
  expect(slow.show).toHaveBeenCalledOnce();
});

test("a page that never tells its theme is shown all the same, unless it closed", () => {
  const { openWindow } = openDesk();
  const [silent, closed] = [openWindow(1), openWindow(2)];
  for (const window of [silent, closed]) window.emit("ready");
  closed.emit("closed");
  // The desk waits 1500 ms for a report: at 1499 the window is still hidden, and one more
  // millisecond shows it.
  vi.advanceTimersByTime(1499);
  expect(silent.show).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(silent.show).toHaveBeenCalledOnce();
  expect(closed.show).not.toHaveBeenCalled();
});

test("a change is told to the other windows, once", () => {
  const { desk, system, openWindow, systemChanged } = openDesk();
  const [main, pane] = [openWindow(1), openWindow(2)];
  const dark = { themeSource: "dark", dark: true, vibrancy: false, reducedTransparency: false, seq: 1 };
  expect(desk.apply("dark", 1)).toEqual(dark);
  // Neither the repeated "dark" nor the unknown "Dark" raises seq, so it stays at 1. The calling
  // window gets the state as the answer and no push.
  expect(desk.apply("dark", 1)).toEqual(dark);
  expect(desk.apply("Dark", 1)).toEqual(dark);
  expect(main.push).not.toHaveBeenCalled();
  expect(pane.push).toHaveBeenCalledExactlyOnceWith("zova:appearance", dark);
  expect(pane.setThemeOverride).toHaveBeenLastCalledWith("dark");
  expect(desk.windowOptions().pageArguments).toEqual(["--zova-glass=opaque"]);

  // The chosen "dark" hides the system's change: the result is dark as before, so nobody is told.
  system.systemDark = true;
  systemChanged();
  expect(main.push).not.toHaveBeenCalled();
  // Raises seq to 2 and tells only the other window. The system's turn to light then makes it 3
  // and goes to all windows, the main one included.
  desk.apply("system", 1);
  system.systemDark = false;
  systemChanged();
  expect(main.push).toHaveBeenCalledExactlyOnceWith("zova:appearance", {
    ...dark,
    themeSource: "system",
    dark: false,
    seq: 3,
  });
});
