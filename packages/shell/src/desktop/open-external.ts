import { spawn } from "node:child_process";

/** Gives an address to the person's own browser. One argument and no shell: nothing in it can act as a command. */
export async function openExternal(url: string): Promise<void> {
  const { protocol, href } = new URL(url);
  if (protocol !== "https:" && protocol !== "http:")
    throw new Error("Only web addresses can be opened in the browser.");
  await openWithDesktop(href);
}

/** Settles when the program has started; what it does then is the person's. */
export function openWithDesktop(target: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn("xdg-open", [target], { stdio: "ignore", detached: true });
    child.once("spawn", resolve);
    child.once("error", () =>
      reject(new Error("This machine has no xdg-open, which opens links and folders. Install xdg-utils.")),
    );
    child.unref();
  });
}
