import { type Bridge, installBridge } from "./bridge.ts";
import type { Chromium, ChromiumPage } from "./chromium.ts";
import type { Session } from "./chromium-pipe.ts";
import { readConsole } from "./console-lines.ts";
import type { Desktop } from "./desktop/desktop.ts";
import { holdToAddress } from "./hold-to-address.ts";
import { PAGE_ORIGIN } from "./page/page-script.ts";
import { type Placement, placementOf } from "./placement.ts";
import type { Requests } from "./requests.ts";
import { servePage } from "./serve-page.ts";
import type { PreviewOptions, ShellWindow, WindowEvents, WindowOptions } from "./shell.ts";
import { watchForHang } from "./watch-for-hang.ts";

/** What all windows of one shell share. */
export interface WindowHome {
  headless: boolean;
  pageDir: string;
  bridgeSource: string;
  requests: Requests;
  desktop: Desktop;
  log(line: string): void;
}

export interface TabOwner {
  readonly window: ShellWindow;
  readonly options: WindowOptions | PreviewOptions;
  emit<E extends keyof WindowEvents>(event: E, value: WindowEvents[E]): void;
  /** Asked when the person closes the window. */
  mayClose(): boolean;
}

/** The part of a window that lives in Chromium. It opens hidden, and empty until `load`. */
export interface Tab {
  readonly session: Session;
  readonly placement: Placement;
  /** None in a preview. */
  readonly bridge: Bridge | null;
  load(): Promise<void>;
  reload(): Promise<void>;
  destroy(): Promise<void>;
  /** Its Chromium has ended. */
  abandon(): void;
}

export async function openTab(chromium: Chromium, home: WindowHome, owner: TabOwner): Promise<Tab> {
  const { options } = owner;
  const ours = "page" in options ? options : null;
  const address = "page" in options ? `${PAGE_ORIGIN}/${options.page}` : `http://127.0.0.1:${options.port}/`;
  const page = await (ours ? chromium.openPage() : chromium.openForeignPage(address));
  const { session, targetId } = page;
  const placement = placementOf(chromium.browser, session, targetId, home.headless);

  const bridge = ours && openBridge(home, owner, page, ours);
  if (ours) servePage(session, home.pageDir, (url) => owner.emit("loadFailed", { ...FILE_NOT_FOUND, url }));
  else holdToAddress(session, address);
  const abandon = reportLife(page, address.replace(/#.*/, ""), owner, bridge);
  let reloading = false;
  session.on("Page.frameNavigated", () => {
    reloading = false;
  });
  session.on("Page.javascriptDialogOpening", ({ type }) => {
    if (type === "beforeunload") session.tell("Page.handleJavaScriptDialog", { accept: reloading || owner.mayClose() });
    // Unseen, nobody could answer the page's own dialogs.
    else if (home.headless) session.tell("Page.handleJavaScriptDialog", { accept: false });
  });
  readConsole(session, (line) => owner.emit("console", line));
  session.tell("Page.enable");
  session.tell("Log.enable");
  // Answered in order: when this one is, the bridge is in place for the page to come.
  const awake = session.send("Runtime.runIfWaitingForDebugger").catch(() => {});

  if (ours) session.tell("Emulation.setDefaultBackgroundColorOverride", { color: readColour(ours.background) });
  if (ours?.minWidth && ours.minHeight)
    home.desktop.setMinimumSize(page.address, ours.minWidth, ours.minHeight).catch(() => {});

  return {
    session,
    placement,
    bridge,
    async load() {
      await awake;
      const { errorText } = await session.send("Page.navigate", { url: address });
      // The files of our own pages report theirs themselves.
      if (errorText && !ours)
        owner.emit("loadFailed", { code: -2, description: errorText.replace("net::", ""), url: address });
    },
    async reload() {
      reloading = true;
      await session.send("Page.reload");
    },
    destroy: async () => void (await chromium.browser.send("Target.closeTarget", { targetId })),
    abandon,
  };
}

const FILE_NOT_FOUND = { code: -6, description: "ERR_FILE_NOT_FOUND" };

const openBridge = (
  home: WindowHome,
  owner: TabOwner,
  page: ChromiumPage,
  { pageArguments = [] }: WindowOptions,
): Bridge =>
  installBridge({
    ...home,
    session: page.session,
    targetId: page.targetId,
    window: owner.window,
    pageArguments,
    onEvent: (event) => owner.emit(event, undefined),
  });

/** Answers how to end the watch when no event can come any more. */
function reportLife(
  { session, closed, crashed }: ChromiumPage,
  address: string,
  owner: TabOwner,
  bridge: Bridge | null,
): () => void {
  let stuck = false;
  const stopWatching = watchForHang(session, () => {
    stuck = true;
    // A stuck page can't reload; one whose process has ended can.
    session.tell("Page.crash");
  });
  const abandon = (): void => {
    stopWatching();
    bridge?.reset();
  };
  crashed.add((end) => {
    bridge?.reset();
    owner.emit("pageGone", stuck ? { ...end, reason: "unresponsive" } : end);
    stuck = false;
  });
  closed.add(() => {
    abandon();
    owner.emit("closed", undefined);
  });
  // The empty page that a window opens with has a life too; nobody waits for it.
  let arrived = false;
  session.on("Page.frameNavigated", ({ frame }) => {
    if (!frame.parentId) arrived = frame.url === address;
  });
  session.on("Page.domContentEventFired", () => {
    if (arrived) owner.emit("ready", undefined);
  });
  session.on("Page.loadEventFired", () => {
    if (!arrived) return;
    owner.emit("loaded", undefined);
    // Chromium asks before it closes a window only when the person has touched its page.
    session.tell("Runtime.evaluate", { expression: "0", userGesture: true });
  });
  return abandon;
}

/** From "#rrggbb". */
function readColour(hex: string): { r: number; g: number; b: number } {
  const value = Number.parseInt(hex.slice(1), 16);
  return { r: value >> 16, g: (value >> 8) & 255, b: value & 255 };
}
