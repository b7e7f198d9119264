/*
 * Keeps what is known of one window apart from the tab that draws it, so that a new Chromium can
 * take over with the same place, theme and visibility. Calls become orders to the current tab, and
 * what the tab reports comes in through emit, which updates the flags before listeners hear of it.
 * Steps that concern the window's place wait for each other in one chain of promises. Before
 * openIn, orders reach no tab, but bounds, theme and the wish to be shown are remembered.
 */
import type { Chromium } from "./chromium.ts";
import type { Session } from "./chromium-pipe.ts";
import { createEmitter, type Emitter } from "./emitter.ts";
import type { PageMessageBox, PersonAnswer } from "./page/wire.ts";
import type { WindowState } from "./placement.ts";
import type { Port } from "./port.ts";
import { middleOf, readDisplays } from "./read-displays.ts";
import { messageOf } from "./requests.ts";
import type { Bounds, PreviewOptions, ShellWindow, WindowEvents, WindowOptions } from "./shell.ts";
import { openTab, type Tab, type WindowHome } from "./tab.ts";

/** A window as the shell itself knows it. It outlives its Chromium: only its tab is replaced. */
export interface OwnWindow extends ShellWindow {
  /** At first, and again when a new Chromium takes an ended one's place. */
  openIn(chromium: Chromium): Promise<void>;
  /** Draws the question in the page; null when there is no page that could. */
  askPerson(box: PageMessageBox): Promise<PersonAnswer | null>;
  /**
   * Undefined until a tab is open, and another one after each openIn, so read it anew rather than
   * keep it.
   */
  readonly session: Session | undefined;
  /** False for a preview. */
  readonly hasBridge: boolean;
}

export function createWindow(home: WindowHome, id: number, options: WindowOptions | PreviewOptions): OwnWindow {
  // A preview has no "page": its x and y stay undefined, and its minimum sizes are 0.
  const { x, y, minWidth = 0, minHeight = 0 } = "page" in options ? options : {};
  const events = new Map<string, Emitter<unknown>>();
  const closeListeners = new Set<() => boolean>();
  let tab: Tab | undefined;
  let closed = false;
  let focused = false;
  let loading = true;
  // Set by show and focus and not reset by minimize: from then on a move no longer hides the
  // window, and a new Chromium brings it forward again.
  let shown = false;
  let theme: "light" | "dark" | null = null;
  let placing = Promise.resolve();
  let bounds: Partial<Bounds> = { x, y, width: options.width, height: options.height };
  let state: WindowState = "minimized";

  const emitterOf = (event: string): Emitter<unknown> => {
    const emitter = events.get(event) ?? createEmitter<unknown>();
    events.set(event, emitter);
    return emitter;
  };
  const emit = <E extends keyof WindowEvents>(event: E, value: WindowEvents[E]): void => {
    if (event === "focus" || event === "blur") {
      // Passes on changes only: a second "focus" in a row is dropped, while a "blur" after it
      // flips the flag and is heard.
      if (focused === (event === "focus")) return;
      focused = !focused;
    }
    if (event === "loaded" || event === "loadFailed") loading = false;
    if (event === "closed") {
      // destroy emits this itself and the tab is given emit too, so only the first one counts.
      if (closed) return;
      closed = true;
    }
    emitterOf(event).emit(value);
  };

  /** An order to a window that has just gone is no fault of the caller. */
  const order = async (work: (tab: Tab) => Promise<unknown>): Promise<void> => {
    // The tab is looked up when the order runs, not when it was queued: a step that waited through
    // a change of Chromium works on the new tab.
    if (closed || !tab) return;
    // A step that is rejected ends in the log and not with the caller, which also keeps the chain
    // in place going.
    await work(tab).catch((error) => {
      if (!closed) home.log(`[shell] window ${id}: ${messageOf(error)}`);
    });
  };

  /** Orders about its place take several steps: a hidden one's move that meets its showing would hide it again. */
  const place = (work: (tab: Tab) => Promise<unknown>): Promise<void> => {
    placing = placing.then(() => order(work));
    return placing;
  };

  const look = (): Promise<void> =>
    place(async ({ placement }) => {
      // Without a tab this doesn't run, and the callers get what was last known.
      ({ bounds, state } = await placement.read());
    });

  const settle = async ({ placement }: Tab): Promise<void> => {
    // Raises a size that is too small: a width of 200 with a minWidth of 400 becomes 400.
    bounds.width = Math.max(bounds.width ?? 0, minWidth);
    bounds.height = Math.max(bounds.height ?? 0, minHeight);
    await placement.move(bounds);
    // Until the first show, the window goes back to being minimized after each move.
    if (!shown) await placement.change("minimized");
  };

  const move = (to: Partial<Bounds>): Promise<void> => {
    // Merged at once, before its turn in the chain: { x: 10 } and then { width: 500 } add up, and
    // bounds set before there is a tab are used by openIn.
    bounds = { ...bounds, ...to };
    return place(settle);
  };

  const middle = async (page: Session): Promise<Partial<Bounds>> => {
    const displays = await readDisplays(page);
    const display = displays.find(({ primary }) => primary) ?? displays[0];
    return display ? middleOf(display, options) : {};
  };

  const bringForward = (): Promise<void> => {
    // Set before queueing, so that a settle still waiting in the chain no longer minimizes the
    // window.
    shown = true;
    return place(async ({ placement, session }) => {
      // Changes a minimized window only; any other state stays as it is.
      if ((await placement.read()).state === "minimized") await placement.change("normal");
      await session.send("Page.bringToFront");
    });
  };

  const paint = (): Promise<void> =>
    order(({ session }) =>
      session.send("Emulation.setEmulatedMedia", { features: [{ name: "prefers-color-scheme", value: theme ?? "" }] }),
    );

  /** Every listener hears it, also after one said no. */
  const mayClose = (): boolean => [...closeListeners].map((listener) => listener()).every(Boolean);
  const destroy = (): Promise<void> =>
    order(async (tab) => {
      await tab.destroy();
      // Comes after the tab is gone: if its destroy fails, the error is logged and the window
      // doesn't count as closed.
      emit("closed", undefined);
    });

  const window: OwnWindow = {
    id,
    get closed() {
      return closed;
    },
    get focused() {
      return focused;
    },
    get loading() {
      return loading;
    },
    get session() {
      return tab?.session;
    },
    hasBridge: "page" in options,
    push(channel, value, port) {
      // A port that can't be delivered is closed here, as nobody else will get hold of it.
      if (tab?.bridge && !closed) tab.bridge.push(channel, value, port as Port | undefined);
      else port?.close();
    },
    show: bringForward,
    focus: bringForward,
    minimize: () => place(({ placement }) => placement.change("minimized")),
    reload: () => order((tab) => tab.reload()),
    async close() {
      // Asks the listeners first, which destroy doesn't.
      if (mayClose()) await destroy();
    },
    destroy,
    async state() {
      await look();
      return state;
    },
    async bounds() {
      await look();
      return { x: 0, y: 0, width: 0, height: 0, ...bounds };
    },
    setBounds: move,
    setThemeOverride(next) {
      theme = next;
      return paint();
    },
    onClose(listener) {
      closeListeners.add(listener);
      return () => void closeListeners.delete(listener);
    },
    on: (event, listener) => emitterOf(event).add(listener as (value: unknown) => void),
    async openIn(chromium) {
      tab?.abandon();
      loading = true;
      // Reset directly, so listeners hear no "blur" from the tab left behind.
      focused = false;
      tab = await openTab(chromium, home, { window, options, emit, mayClose });
      // The override was given to the old tab's session, so the new one has to be told again.
      if (theme) void paint();
      // The page loads while its window, still hidden, finds its place.
      void place(async (tab) => {
        // Only a window without a position is centred; one that was given, or read from an earlier
        // Chromium, is kept.
        if (bounds.x === undefined) bounds = { ...bounds, ...(await middle(tab.session)) };
        await settle(tab);
      });
      // Queued behind the step above, so the window has its place before it is seen.
      if (shown) void bringForward();
      // Whoever opened the window first adds listeners.
      setImmediate(() => void order((tab) => tab.load()));
    },
    // No tab, no bridge and a failed question all come out as null.
    askPerson: async (box) => (await tab?.bridge?.askPerson(box).catch(() => null)) ?? null,
  };
  return window;
}
