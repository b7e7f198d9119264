import { readFileSync } from "node:fs";
import { join } from "node:path";
import { setFlagsFromString } from "node:v8";
import { defaultDataDir } from "@zova/client/data-dir";
import { resolveLedgerProfile } from "@zova/client/ledger-profile";
import { holdSingleInstance, startShell } from "@zova/shell";
import type { Desktop } from "./context.ts";
import { isUserStyleLaunch, launchName } from "./second-launch.ts";

// The desktop makes little garbage: with the room that V8 gives it by itself it would take 20 MB more.
setFlagsFromString("--semi-space-growth-factor=1");

const built = join(import.meta.dirname, "..");
const dataDir = findDataDir();
let desktop: Desktop | undefined;

const instance = await holdSingleInstance({ dataDir, onSecondLaunch: (argv) => answerLaunch(argv.slice(1)) });
if (!instance) {
  console.log("ZOVA is already running: its window comes to the front.");
  process.exit();
}

// Chromium takes longest to come up, so it starts before anything else is even loaded.
const shell = startShell({
  profileDir: join(dataDir, "chromium"),
  pageDir: join(built, "renderer"),
  bridgeSource: readFileSync(join(built, "bridge.js"), "utf8"),
  chromium: process.env.ZOVA_CHROMIUM,
  log: console.log,
});
shell.catch(() => {});

try {
  const [{ adoptBuildConfig }, { startDesktop }] = await Promise.all([
    import("../lib/build-config.ts"),
    import("./start-desktop.ts"),
  ]);
  adoptBuildConfig(built);
  desktop = await startDesktop({ dataDir, appVersion: readVersion(), shell, exit: process.exit });
} catch (error) {
  console.error((error as Error).message);
  process.exit(1);
}
quitOnSignals(desktop);
if (!desktop.shell.visible) tellHowToSee();

function findDataDir(): string {
  try {
    const { dataDir, note } = resolveLedgerProfile(defaultDataDir());
    if (note) console.log(`[zova] ${note}`);
    // Whatever starts from here looks in the same place.
    process.env.ZOVA_DATA_DIR = dataDir;
    return dataDir;
  } catch (error) {
    console.error((error as Error).message);
    process.exit(1);
  }
}

/** A helper that starts this program again is not a person who looks for the window. */
async function answerLaunch(argv: readonly string[]): Promise<void> {
  if (!isUserStyleLaunch(argv)) {
    console.log(`[desktop] ignored a helper relaunch of the app binary: ${launchName(argv)}`);
    return;
  }
  const { focusMainWindow } = await import("./main-window.ts");
  if (desktop) await focusMainWindow(desktop);
}

function quitOnSignals(desktop: Desktop): void {
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) {
    process.on(signal, () => {
      console.log(`[desktop] ${signal} received — running full teardown`);
      desktop.quit();
      // A quit is refused while the runtime changes under it, and whoever sent a signal doesn't ask again.
      setInterval(() => desktop.quit(), 1000);
    });
  }
  // A terminal that was closed can't be written to any more.
  for (const output of [process.stdout, process.stderr]) output.on("error", () => {});
  process.on("unhandledRejection", (reason) => console.error("[desktop] unexpected failure:", reason));
  desktop.shell.onLost((reason) => {
    console.error(`[desktop] the windows are gone: ${reason}`);
    desktop.quit();
  });
}

function tellHowToSee(): void {
  console.log(`ZOVA is running, but this machine has no display to show its window on.
  To see it, start it from a desktop session, or over "ssh -X" from another machine.
  Its data lies in ${dataDir}. Press Ctrl+C to end it.`);
}

function readVersion(): string {
  return JSON.parse(readFileSync(join(built, "..", "package.json"), "utf8")).version;
}
