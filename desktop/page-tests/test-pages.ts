/*
 * Builds pages with Vite into a fresh temporary folder and opens a test shell on the result. One
 * function builds chosen test pages; the other builds the real window and, separately, the script
 * that plays its desktop, which is passed to the shell as source text. Both return the shell with
 * a `close` that also deletes the folder, so callers must close it.
 */
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { openTestShell, type TestShell } from "@zova/shell/testing";
import { build } from "vite";

const root = join(import.meta.dirname, "../renderer");

/** Builds pages of `renderer/testing` and opens them in a shell that nobody sees: `open({ page: "testing/kit.html" })`. */
export async function openTestPages(...pages: string[]): Promise<TestShell> {
  const pageDir = await mkdtemp(join(tmpdir(), "zova-pages-"));
  await build({
    configFile: join(root, "../vite.config.ts"),
    logLevel: "error",
    build: { outDir: pageDir, rolldownOptions: { input: pages.map((page) => join(root, page)) } },
  });
  const shell = await openTestShell({ pageDir });
  return {
    ...shell,
    // Replaces the `close` copied from the shell: the shell goes first, as it serves from the
    // folder that is then removed.
    async close() {
      await shell.close();
      await rm(pageDir, { recursive: true });
    },
  };
}

/** Opens the window itself, as it is shipped, over the scripted desktop: `open({ page: "index.html?scene=busy" })`. */
export async function openTestWindow(): Promise<TestShell> {
  const pageDir = await mkdtemp(join(tmpdir(), "zova-window-"));
  const configFile = join(root, "../vite.config.ts");
  const common = { configFile, logLevel: "error" } as const;
  await build({ ...common, build: { outDir: join(pageDir, "window") } });
  // Runs second and keeps what is in `pageDir`, since the window was just built into a folder
  // inside it.
  await build({
    ...common,
    publicDir: false,
    build: {
      outDir: pageDir,
      emptyOutDir: false,
      lib: {
        entry: join(root, "testing/scripted-window.ts"),
        name: "bridge",
        formats: ["iife"],
        fileName: () => "desktop.js",
      },
    },
  });
  const bridgeSource = await readFile(join(pageDir, "desktop.js"), "utf8");
  const shell = await openTestShell({ pageDir: join(pageDir, "window"), bridgeSource });
  return {
    ...shell,
    async close() {
      await shell.close();
      await rm(pageDir, { recursive: true });
    },
  };
}
