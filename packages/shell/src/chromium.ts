import { type ChildProcess, spawn } from "node:child_process";
import { mkdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { type Session, speakOverPipe } from "./chromium-pipe.ts";
import { createEmitter, type Emitter } from "./emitter.ts";
import { PAGE_ORIGIN } from "./page/page-script.ts";
import { startSecond } from "./second-start.ts";

export interface ChromiumOptions {
  file: string;
  profileDir: string;
  headless: boolean;
}

/** One window's page. It arrives waiting: nothing of it has run yet. */
export interface ChromiumPage {
  readonly session: Session;
  readonly targetId: string;
  /** Where the window opened; it keeps its name from there. */
  readonly address: string;
  readonly closed: Emitter<void>;
  readonly crashed: Emitter<PageEnd>;
}

interface PageEnd {
  reason: string;
  exitCode: number;
}

export interface Chromium {
  readonly browser: Session;
  /** Opens a page of ours. */
  openPage(): Promise<ChromiumPage>;
  /** The page that `openPage` will answer next, opened ahead. */
  nextPage(): Promise<ChromiumPage>;
  /** Opens a page for a foreign address, with storage and cookies of its own. */
  openForeignPage(url: string): Promise<ChromiumPage>;
  onEnd(listener: (reason: string) => void): void;
  close(): Promise<void>;
}

/** A service of the desktop that doesn't answer holds Chromium up for 25 seconds. */
const OPEN_LIMIT_MS = 40_000;
const CLOSE_LIMIT_MS = 3000;
const UNUSED_LIMIT_MS = 3000;

export function startChromium(options: ChromiumOptions): Chromium {
  const { file, profileDir, headless } = options;
  mkdirSync(profileDir, { recursive: true, mode: 0o700 });
  // The caller holds this profile: a lock in it is of a dead Chromium, perhaps under an earlier host name.
  for (const lock of ["SingletonLock", "SingletonSocket", "SingletonCookie"])
    rmSync(join(profileDir, lock), { force: true });

  const env = chromiumEnvironment(process.env);
  const child = spawn(file, startArguments(options), {
    env,
    stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
    // A terminal's Ctrl+C is for the caller alone, who closes the windows in order. However it dies, the pipe ends them.
    detached: true,
  });
  const pipe = speakOverPipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
  const { browser } = pipe;
  const ended = reasonOfEnd(child);

  /** Windows that somebody waits for, by their first address: two at once arrive in any order. */
  const expected = new Map<string, (page: ChromiumPage) => void>();
  let lastWindow = 0;
  const pages = new Map<string, ChromiumPage>();

  browser.on("Target.attachedToTarget", ({ sessionId, targetInfo: { type, url, targetId } }) => {
    const session = pipe.session(sessionId);
    const accept = type === "page" ? expected.get(url) : undefined;
    if (accept) {
      const page = {
        session,
        targetId,
        address: url,
        closed: createEmitter<void>(),
        crashed: createEmitter<PageEnd>(),
      };
      pages.set(targetId, page);
      return accept(page);
    }
    // Nobody asked for it. Left waiting, it would hang whoever opened it.
    session.tell("Runtime.runIfWaitingForDebugger");
    if (type === "page") browser.tell("Target.closeTarget", { targetId });
  });
  browser.on("Target.targetCrashed", ({ targetId, status, errorCode }) =>
    pages.get(targetId)?.crashed.emit({ reason: status, exitCode: errorCode }),
  );
  browser.on("Target.targetDestroyed", ({ targetId }) => {
    pages.get(targetId)?.closed.emit();
    pages.delete(targetId);
  });

  const open = async (address: string, profile: string | null): Promise<ChromiumPage> => {
    const arrival = new Promise<ChromiumPage>((resolve, reject) => {
      expected.set(address, resolve);
      setTimeout(
        reject,
        OPEN_LIMIT_MS,
        new Error(`Chromium opened no window. Run ${file} in a terminal to see why.`),
      ).unref();
    }).finally(() => expected.delete(address));
    arrival.catch(() => {});
    await (headless ? openUnseen(address, profile) : openApp(address, profile));
    return arrival;
  };

  const openUnseen = async (url: string, profile: string | null): Promise<void> => {
    // A context of its own, as the profile is for a window that is seen.
    const context = profile ? await browser.send("Target.createBrowserContext", { disposeOnDetach: true }) : undefined;
    await browser.send("Target.createTarget", { url, newWindow: true, browserContextId: context?.browserContextId });
  };

  /** The one way to a window without browser bars is a second start, whose address the first one opens. */
  const openApp = (address: string, profile: string | null): Promise<void> => {
    const flags = [
      `--user-data-dir=${profileDir}`,
      ...rootFlags(),
      ...(profile ? [`--profile-directory=${profile}`] : []),
    ];
    return startSecond(file, profileDir, [...flags, `--app=${address}`], env);
  };

  let next: Promise<ChromiumPage> | undefined;
  const nextPage = (): Promise<ChromiumPage> => {
    if (next) return next;
    const page = open(`${PAGE_ORIGIN}/window-${++lastWindow}`, null);
    next = page;
    const closeUnused = ({ targetId }: ChromiumPage): void => {
      if (next !== page) return;
      next = undefined;
      browser.tell("Target.closeTarget", { targetId });
    };
    setTimeout(() => page.then(closeUnused, () => {}), UNUSED_LIMIT_MS).unref();
    return page;
  };

  browser.tell("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });
  browser.tell("Target.setDiscoverTargets", { discover: true });
  browser.tell("Browser.setDownloadBehavior", { behavior: "deny" });
  for (const [name, setting] of Object.entries(PERMISSIONS))
    browser.tell("Browser.setPermission", { permission: { name }, setting, origin: PAGE_ORIGIN });

  return {
    browser,
    openPage() {
      const page = nextPage();
      next = undefined;
      return page;
    },
    nextPage,
    openForeignPage: (url) => open(`${url}#window-${++lastWindow}`, "Preview"),
    onEnd: (listener) => void ended.then(listener),
    async close() {
      browser.tell("Browser.close");
      const killer = setTimeout(() => child.kill("SIGKILL"), CLOSE_LIMIT_MS);
      await ended;
      clearTimeout(killer);
    },
  };
}

const PERMISSIONS = {
  "clipboard-read": "granted",
  "clipboard-write": "granted",
  notifications: "denied",
  geolocation: "denied",
  camera: "denied",
  microphone: "denied",
} as const;

function startArguments({ profileDir, headless }: ChromiumOptions): string[] {
  return [
    "--remote-debugging-pipe",
    `--user-data-dir=${profileDir}`,
    "--class=zova",
    "--no-startup-window",
    "--no-first-run",
    "--disable-background-networking",
    "--disable-component-update",
    "--disable-sync",
    "--password-store=basic",
    // The address bar's suggestions are pages in a process of their own, for windows that have no such bar.
    "--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup",
    // Terminals and timers of a covered window go on at full speed.
    "--disable-background-timer-throttling",
    "--disable-backgrounding-occluded-windows",
    "--disable-renderer-backgrounding",
    // WebGL for terminals where there is no graphics card; a real one stays first choice.
    "--enable-unsafe-swiftshader",
    ...(headless ? ["--headless", "--screen-info={1920x1080}"] : []),
    // Where both kinds of display are there, only the older lets a program place and raise its windows.
    ...(!headless && process.env.DISPLAY ? ["--ozone-platform=x11"] : []),
    ...rootFlags(),
  ];
}

/** Chromium refuses to start as root with its sandbox; the second flag spares the warning bar. */
const rootFlags = (): string[] => (process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []);

/** With an empty bus address Chromium starts a bus of its own, which outlives it. */
function chromiumEnvironment(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  return { ...env, DBUS_SESSION_BUS_ADDRESS: env.DBUS_SESSION_BUS_ADDRESS || "disabled:" };
}

function reasonOfEnd(child: ChildProcess): Promise<string> {
  return new Promise((resolve) => {
    child.once("exit", (code, signal) => resolve(signal ?? `exit code ${code}`));
    child.once("error", (error) => resolve(error.message));
  });
}
