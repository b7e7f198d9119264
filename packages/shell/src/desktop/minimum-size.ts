/*
 * Finds a window through the name Chromium gives it and writes a minimum size into that window's
 * properties. The address becomes a name, the root window's client list is searched for it, and
 * the hints are replaced. Without a match nothing is written.
 */
import type { X11 } from "./x11.ts";

const HAS_MINIMUM_SIZE = 16;

/** Tells the window manager, which then also holds the person's own resizing to it. */
export async function setMinimumSize(x11: X11, address: string, width: number, height: number): Promise<void> {
  // Host "localhost" with path "/app/" gives "localhost__app_": one underscore joins them, the
  // others stand for the slashes.
  const { host, pathname } = new URL(address);
  // So Chromium names the window of an app.
  const window = await findWindow(x11, `${host}_${pathname.replaceAll("/", "_")}`);
  if (window === null) return;
  // Fields that stay zero are ignored, because the flags at offset 0 announce the minimum alone.
  const hints = Buffer.alloc(72);
  hints.writeUInt32LE(HAS_MINIMUM_SIZE, 0);
  hints.writeUInt32LE(width, 20);
  hints.writeUInt32LE(height, 24);
  const [name, type] = await Promise.all([atom(x11, "WM_NORMAL_HINTS"), atom(x11, "WM_SIZE_HINTS")]);
  await x11.request("ChangeProperty", 0, window, name, type, 32, hints);
}

async function findWindow(x11: X11, instance: string): Promise<number | null> {
  const list = await property(x11, x11.root, "_NET_CLIENT_LIST");
  // Window ids take four bytes each; an empty list skips the loop and ends in null.
  for (let offset = 0; offset + 4 <= list.length; offset += 4) {
    const window = list.readUInt32LE(offset);
    // The property holds two names, each ended by a zero byte, and the first is the instance.
    const [name] = (await property(x11, window, "WM_CLASS")).toString().split("\0");
    if (name === instance) return window;
  }
  return null;
}

const atom = (x11: X11, name: string): Promise<number> => x11.request("InternAtom", false, name);

const property = async (x11: X11, window: number, name: string): Promise<Buffer> =>
  (await x11.request<{ data: Buffer }>("GetProperty", 0, window, await atom(x11, name), 0, 0, 10_000)).data;
