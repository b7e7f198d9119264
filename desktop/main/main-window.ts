/*
 * Keeps the one main window of the desktop, from its opening to the question before it closes. The
 * shared state is `desktop.mainWindow`: `keepMainWindow` sets it, the window's "closed" event
 * clears it, and the other functions treat its absence as normal. Whoever needs the window in
 * front goes through `focusMainWindow`, which opens it when there is none. Closing it by its
 * button is held back until the person agrees to quit, and `desktop.quitting` then lets it go.
 */
import type { MessageBox, ShellWindow } from "@zova/shell/shell";
import { coarseCrashReason } from "../lib/observatory.ts";
import type { BridgeEventChannel } from "../shared/channels.ts";
import type { PushEvents } from "../shared/requests.ts";
import type { Desktop } from "./context.ts";
import { createCrashRun } from "./crash-run.ts";
import { openWindow } from "./open-window.ts";
import { writeWindowPlacement } from "./window-placement.ts";

const PRESENCE_EVERY_MS = 30_000;
const QUIT_QUESTION: MessageBox = {
  title: "Quit ZOVA?",
  message: "Quit ZOVA?",
  detail:
    "This closes the desktop window and stops the local control plane session. Running agent jobs may still be interrupted on quit.",
  buttons: ["Quit ZOVA", "Cancel"],
  defaultId: 1,
  cancelId: 1,
};

/** There is one main window: while it opens, everybody waits for that one. */
async function openMainWindow(desktop: Desktop): Promise<ShellWindow> {
  if (desktop.mainWindow) return desktop.mainWindow;
  // Callers that arrive during the opening share this promise, so two quick calls don't make two
  // windows.
  desktop.openingMainWindow ??= openWindow(desktop)
    .then((window) => keepMainWindow(desktop, window))
    .finally(() => {
      // Cleared after a failure too, or each later call would get the same rejected promise. After
      // a success `keepMainWindow` has already set `mainWindow`, so there is no gap in which a
      // second window could open.
      desktop.openingMainWindow = undefined;
    });
  return desktop.openingMainWindow;
}

export async function focusMainWindow(desktop: Desktop): Promise<ShellWindow> {
  const window = await openMainWindow(desktop);
  await window.focus();
  return window;
}

export function pushToMainWindow<C extends BridgeEventChannel>(
  desktop: Desktop,
  channel: C,
  value: PushEvents[C],
): void {
  // With no window the event is dropped, not kept for the next one.
  desktop.mainWindow?.push(channel, value);
}

/** The chat that the person looks at now. */
export function focusedChatId({ mainWindow, selection }: Desktop): string | null {
  return mainWindow?.focused ? selection.chatId : null;
}

/** Brings the window up with the approval open in it. */
export async function openApprovalReview(desktop: Desktop, approvalId: string): Promise<void> {
  const window = await focusMainWindow(desktop);
  const push = () => window.push("zova:open-approval", { approvalId });
  if (!window.loading) return push();
  // Ends itself at the first load, so that a later reload of the page doesn't open the approval
  // again.
  const unsubscribe = window.on("loaded", () => {
    unsubscribe();
    push();
  });
}

export async function rememberWindowPlacement(desktop: Desktop): Promise<void> {
  try {
    const window = desktop.mainWindow;
    // Bounds taken while minimized or in fullscreen would replace the normal ones that the next
    // opening should use.
    if (!window || !desktop.shell.visible || ["minimized", "fullscreen"].includes(await window.state())) return;
    writeWindowPlacement(desktop.dataDir, await window.bounds());
  } catch {
    // A window that forgot its place is no reason to keep it open.
  }
}

/** Looks after the window from now on: its page's life, the person before it and its close button. */
export function keepMainWindow(desktop: Desktop, window: ShellWindow): ShellWindow {
  desktop.mainWindow = window;
  desktop.debug.watchConsole(window);
  watchPage(desktop, window);
  watchPresence(desktop, window);
  window.on("closeTab", () => window.push("zova:close-active-tab", null));
  askBeforeClose(desktop, window);
  // From here on the next `focusMainWindow` opens a new window.
  window.on("closed", () => {
    desktop.mainWindow = undefined;
  });
  return window;
}

/** A page that crashes comes back, unless it keeps crashing. */
function watchPage({ recordEvent }: Desktop, window: ShellWindow): void {
  const crashes = createCrashRun();
  let started = !window.loading;
  // Records a failed start at most once per window, and not once the page was ready: a crash later
  // on is recorded as a crash alone.
  const reportStart = () => {
    if (!started) recordEvent({ name: "renderer.failed", class: "unknown" });
    started = true;
  };
  window.on("ready", () => {
    started = true;
  });
  window.on("loadFailed", ({ code, description, url }) => {
    console.error(`[renderer] did-fail-load ${code} ${description} (${url})`);
    reportStart();
  });
  window.on("pageGone", ({ reason, exitCode }) => {
    console.error(`[renderer] process gone (reason=${reason}, exitCode=${exitCode})`);
    recordEvent({ name: "app.crash.renderer", reason: coarseCrashReason(reason) });
    // A clean exit is recorded above but neither counts as a failed start nor causes a reload.
    if (reason === "clean-exit") return;
    reportStart();
    if (window.closed) return;
    if (crashes.mayReload(Date.now())) return void window.reload();
    console.error(
      `[renderer] ${crashes.reloads} reloads inside 60s did not stick; not reloading again. The brain, the runner and every running agent are separate processes and keep going. Quit and relaunch ZOVA, and report the reason above.`,
    );
  });
}

/** The brain asks differently while somebody looks. */
function watchPresence(desktop: Desktop, window: ShellWindow): void {
  const note = () => void desktop.client.noteHumanPresent("desktop").catch(() => {});
  window.on("focus", note);
  // Without `unref` this timer alone would keep the process alive.
  const timer = setInterval(() => window.focused && note(), PRESENCE_EVERY_MS).unref();
  window.on("closed", () => clearInterval(timer));
}

function askBeforeClose(desktop: Desktop, window: ShellWindow): void {
  // One question at a time: further clicks on the close button while it is open do nothing.
  let asking = false;
  const ask = async () => {
    if (asking) return;
    asking = true;
    await rememberWindowPlacement(desktop);
    const pressed = await desktop.shell.showMessage(QUIT_QUESTION, window).finally(() => {
      asking = false;
    });
    // The number is the place in `QUIT_QUESTION.buttons`, so a new order there has to be followed
    // here.
    if (pressed === 0) desktop.quit();
  };
  // The answer has to be given at once, while the question takes time: the close is refused first,
  // and a yes leads to `desktop.quit()`, which closes the window itself.
  window.onClose(() => {
    if (!desktop.quitting) void ask();
    return desktop.quitting;
  });
}
