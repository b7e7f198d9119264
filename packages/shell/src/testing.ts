import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Shell, ShellWindow, WindowOptions } from "./shell.ts";
import { startShell } from "./start-shell.ts";
import { type Driver, drive } from "./testing/driver.ts";
import type { OwnWindow } from "./window.ts";

export type { Driver } from "./testing/driver.ts";
export { tapChromium } from "./testing/tap-chromium.ts";

export interface TestShell {
  readonly shell: Shell;
  readonly profileDir: string;
  /** What the shell wrote to its log. */
  readonly lines: readonly string[];
  /** Opens and shows a window, and waits until its page has loaded. */
  open(options?: Partial<WindowOptions>): Promise<Driver & { readonly window: ShellWindow }>;
  drive(window: ShellWindow): Driver;
  close(): Promise<void>;
}

/** Gives the page the bare transport as `bridge`. */
const BARE_BRIDGE = `var bridge = { expose: (transport) => transport.expose("bridge", transport) };`;

/** A shell that nobody sees, with a profile of its own that ends with it. */
export async function openTestShell(options: { pageDir: string; bridgeSource?: string }): Promise<TestShell> {
  const profileDir = await mkdtemp(join(tmpdir(), "zova-shell-"));
  const lines: string[] = [];
  const shell = await startShell({
    bridgeSource: BARE_BRIDGE,
    ...options,
    profileDir,
    headless: true,
    log: (line) => void lines.push(line),
  });
  const driveWindow = (window: ShellWindow): Driver => drive(() => (window as OwnWindow).session);
  return {
    shell,
    profileDir,
    lines,
    async open(windowOptions) {
      const window = await shell.openWindow({
        page: "index.html",
        width: 1360,
        height: 860,
        background: "#ffffff",
        ...windowOptions,
      });
      await new Promise<void>((resolve, reject) => {
        window.on("loaded", () => resolve());
        window.on("loadFailed", ({ description, url }) => reject(new Error(`${description}: ${url}`)));
      });
      await window.show();
      return { ...driveWindow(window), window };
    },
    drive: driveWindow,
    async close() {
      await shell.close();
      await rm(profileDir, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
