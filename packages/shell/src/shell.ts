/**
 * What ZOVA asks of a desktop: windows with a bridge, and the few things around them.
 * The main process knows only this interface, so another shell can take this one's place.
 */
export interface Shell {
  /** False when no display was found; everything works the same, unseen. */
  readonly visible: boolean;
  readonly requests: RequestRegistry;
  readonly theme: Theme;
  openWindow(options: WindowOptions): Promise<ShellWindow>;
  /** A local development server in a window without a bridge, held to its one address. */
  openPreview(options: PreviewOptions): Promise<ShellWindow>;
  windows(): readonly ShellWindow[];
  displays(): Promise<Display[]>;
  /** Answers the index of the pressed button; closing the box answers `cancelId`. */
  showMessage(box: MessageBox, parent?: ShellWindow): Promise<number>;
  /** A new pipe: keep this end, and give it to a window's `push`, which hands the other end to the page. */
  createPort(): MessagePortEnd;
  pickDirectory(options: { title: string; startIn?: string }, parent?: ShellWindow): Promise<string | null>;
  notify(notice: Notice): Notification;
  setTray(tray: TrayOptions): void;
  /** The launcher's number; 0 removes it. */
  setBadge(count: number): void;
  /** False when the desktop or another program keeps the keys. Written "Control+Shift+Space". */
  registerShortcut(keys: string, pressed: () => void): Promise<boolean>;
  /** http and https only. */
  openExternal(url: string): Promise<void>;
  showInFolder(path: string): Promise<void>;
  /** Ends Chromium and everything that the shell holds. The process itself is the caller's. */
  close(): Promise<void>;
  /** The windows' program ended and could not be started again. */
  onLost(listener: (reason: string) => void): void;
}

export interface StartOptions {
  /** Chromium's profile lies here, if it may write there; nobody else may use it. */
  profileDir: string;
  /** The built page: files served to the windows as the one trusted origin. */
  pageDir: string;
  /** Source of a classic script that defines `bridge.expose(transport)`, run before every page of ours. */
  bridgeSource: string;
  /** Absolute path of Chromium; found on PATH when absent. */
  chromium?: string;
  /** Force the unseen mode; by default it follows the presence of a display. */
  headless?: boolean;
  log(line: string): void;
}

export type Unsubscribe = () => void;

export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface Display {
  id: string;
  workArea: Bounds;
  primary: boolean;
}

export interface WindowOptions {
  /** Page path with its hash, such as "index.html#detached=…". */
  page: string;
  width: number;
  height: number;
  x?: number;
  y?: number;
  minWidth?: number;
  minHeight?: number;
  /** "#rrggbb": what shows until the page has drawn its own. */
  background: string;
  /** Texts that the bridge script can read before the page runs. */
  pageArguments?: readonly string[];
}

export interface PreviewOptions {
  port: number;
  width: number;
  height: number;
}

/** Windows start hidden: `show` makes them visible. The page starts to load just after `openWindow` answered, so listeners added then miss nothing. */
export interface ShellWindow {
  readonly id: number;
  readonly closed: boolean;
  readonly focused: boolean;
  readonly loading: boolean;
  push(channel: string, value: unknown, port?: MessagePortEnd): void;
  show(): Promise<void>;
  focus(): Promise<void>;
  minimize(): Promise<void>;
  reload(): Promise<void>;
  /** Asks the close listeners first, as the window's own button does. */
  close(): Promise<void>;
  /** Closes at once, without a question. */
  destroy(): Promise<void>;
  state(): Promise<"normal" | "minimized" | "maximized" | "fullscreen">;
  bounds(): Promise<Bounds>;
  setBounds(bounds: Partial<Bounds>): Promise<void>;
  setThemeOverride(theme: "light" | "dark" | null): Promise<void>;
  /** A listener that answers false keeps the window open. */
  onClose(listener: () => boolean): Unsubscribe;
  on<E extends keyof WindowEvents>(event: E, listener: (value: WindowEvents[E]) => void): Unsubscribe;
}

export interface WindowEvents {
  ready: undefined;
  loaded: undefined;
  loadFailed: { code: number; description: string; url: string };
  focus: undefined;
  blur: undefined;
  closed: undefined;
  /** "clean-exit", "crashed", "killed", "unresponsive". */
  pageGone: { reason: string; exitCode: number };
  console: { level: "debug" | "info" | "warning" | "error"; text: string; source: string; line: number };
  /** Control or Command with "w": the page never sees it. */
  closeTab: undefined;
}

/** The sender is known by its window, never by what a message says. */
export interface RequestEvent {
  sender: ShellWindow;
}

export interface RequestRegistry {
  /** One handler a channel; its answer or its error goes back to the page. */
  handle(channel: string, handler: (event: RequestEvent, ...args: unknown[]) => unknown): void;
  /** One-way messages. */
  on(channel: string, listener: (event: RequestEvent, ...args: unknown[]) => void): void;
}

/** One end of a pipe to a page. Frames are plain values; `write` answers false when the reader lags behind. */
export interface MessagePortEnd {
  write(frame: unknown): boolean;
  onFrame(listener: (frame: unknown) => void): void;
  onDrain(listener: () => void): void;
  /** Once, whichever side closed it; a page that reloads or ends closes its ports. */
  onClose(listener: () => void): void;
  /** What was written before still arrives. */
  close(): void;
}

export interface Theme {
  /** What the operating system shows now. */
  readonly systemDark: boolean;
  readonly reducedTransparency: boolean;
  onChange(listener: () => void): Unsubscribe;
}

export interface MessageBox {
  title: string;
  message: string;
  detail?: string;
  buttons: readonly string[];
  defaultId: number;
  cancelId: number;
}

export interface Notice {
  title: string;
  body: string;
  silent: boolean;
  clicked(): void;
  closed?(): void;
}

export interface Notification {
  close(): void;
}

export interface MenuItem {
  label: string;
  enabled?: boolean;
  clicked?(): void;
}

export interface TrayOptions {
  tooltip: string;
  /** "calm" draws the mark alone, "attention" adds a dot. */
  state: "calm" | "attention";
  menu: readonly (MenuItem | "separator")[];
  clicked(): void;
}

/** What the bridge script gets in a page of ours. */
export interface PageTransport {
  readonly pageArguments: readonly string[];
  request(channel: string, args: readonly unknown[]): Promise<unknown>;
  send(channel: string, args: readonly unknown[]): void;
  subscribe(channel: string, listener: (value: unknown, port?: PagePort) => void): Unsubscribe;
  /** Makes a global of the page that the page can't replace. */
  expose(name: string, value: object): void;
}

export interface PagePort {
  post(frame: unknown): void;
  /** Makes this the one listener; it gets first what arrived before it. */
  onFrame(listener: (frame: unknown) => void): void;
  close(): void;
}
