import type { X11 } from "./x11.ts";

const MODIFIERS: Record<string, number> = { Shift: 1, Control: 4, Alt: 8, Super: 64 };
/** Caps lock and num lock count as modifiers too: the keys are taken with each mix of them. */
const LOCKS = [0, 2, 16, 18];
const ALL_MODIFIERS = 1 + 4 + 8 + 64;

type Register = (keys: string, pressed: () => void) => Promise<boolean>;

export function createShortcuts(connect: () => Promise<X11 | null>): Register {
  const actions = new Map<string, () => void>();
  let listening = false;
  return async (keys, pressed) => {
    // A Wayland desktop gives the keys only to windows of the old kind.
    const x11 = process.env.WAYLAND_DISPLAY ? null : await connect();
    if (!x11) return false;
    const { modifiers, keysym } = readKeys(keys);
    const keycode = await findKeycode(x11, keysym);
    if (keycode === null) return false;

    if (!listening) x11.keyPressed.add((key) => actions.get(`${key.keycode} ${key.modifiers & ALL_MODIFIERS}`)?.());
    listening = true;
    const grabs = LOCKS.map((lock) => x11.request("GrabKey", x11.root, 0, modifiers | lock, keycode, 1, 1));
    const taken = (await Promise.allSettled(grabs)).every(({ status }) => status === "fulfilled");
    if (taken) actions.set(`${keycode} ${modifiers}`, pressed);
    return taken;
  };
}

function readKeys(keys: string): { modifiers: number; keysym: number } {
  const parts = keys.split("+");
  const key = parts.pop() ?? "";
  const modifiers = parts.reduce((sum, name) => sum | (MODIFIERS[name] ?? 0), 0);
  // Letters, digits and the space are their own numbers.
  return { modifiers, keysym: (key === "Space" ? " " : key.toLowerCase()).charCodeAt(0) };
}

async function findKeycode(x11: X11, keysym: number): Promise<number | null> {
  const [first, last] = x11.keycodes;
  const rows = await x11.request<number[][]>("GetKeyboardMapping", first, last - first + 1);
  const index = rows.findIndex((row) => row.includes(keysym));
  return index < 0 ? null : first + index;
}
