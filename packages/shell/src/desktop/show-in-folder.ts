import { stat } from "node:fs/promises";
import { dirname } from "node:path";
import { pathToFileURL } from "node:url";
import { openWithDesktop } from "./open-external.ts";
import type { SessionBus } from "./session-bus.ts";

const FILE_MANAGER = {
  destination: "org.freedesktop.FileManager1",
  path: "/org/freedesktop/FileManager1",
  interface: "org.freedesktop.FileManager1",
};

/** Marks the file in the desktop's file manager; where that can't mark, its folder opens. */
export async function showInFolder(path: string, connecting: Promise<SessionBus | null>): Promise<void> {
  const bus = await connecting;
  const shown = await bus?.call(FILE_MANAGER, "ShowItems", "ass", [pathToFileURL(path).href], "").catch(() => null);
  if (shown) return;
  const folder = dirname(path);
  // Given a file, the desktop would open that, or run it.
  const isFolder = await stat(folder).then(
    (found) => found.isDirectory(),
    () => false,
  );
  if (!isFolder) throw new Error(`There is no folder ${folder}.`);
  await openWithDesktop(folder);
}
