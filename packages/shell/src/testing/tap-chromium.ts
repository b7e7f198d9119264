import { chmod, mkdtemp, rm, writeFile } from "node:fs/promises";
import { connect, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { type Session, speakOverPipe } from "../chromium-pipe.ts";
import { findChromium } from "../find-chromium.ts";
import { PAGE_ORIGIN } from "../page/page-script.ts";
import { type Driver, drive } from "./driver.ts";

export interface ChromiumTap {
  /** For the program under test: with it, it starts a Chromium that the test can reach too. */
  readonly env: NodeJS.ProcessEnv;
  /** The window whose address contains the text, such as "#detached="; waits for it. */
  window(address?: string, ms?: number): Promise<Driver>;
  close(): Promise<void>;
}

const TAP_PROGRAM = fileURLToPath(new URL("../../dist/testing/chromium-tap.js", import.meta.url));

/**
 * Reaches the windows of a program that runs as its users start it. The program itself has no door for tests:
 * they stand between it and its Chromium. Needs the built shell.
 */
export async function tapChromium(env: NodeJS.ProcessEnv = process.env): Promise<ChromiumTap> {
  const directory = await mkdtemp(join(tmpdir(), "zova-tap-"));
  const socketPath = join(directory, "tap.sock");
  const standIn = join(directory, "chromium");
  await writeFile(
    standIn,
    `#!/bin/sh\nexec "${process.execPath}" "${TAP_PROGRAM}" "${socketPath}" "${findChromium(env)}" "$@"\n`,
  );
  await chmod(standIn, 0o755);

  let tapped: TappedChromium | undefined;
  const chromium = async (): Promise<TappedChromium> => {
    if (!tapped || tapped.socket.closed) tapped = await connectTo(socketPath);
    return tapped;
  };

  const findPage = async (address: string): Promise<Session | undefined> => {
    const { browser, pages } = await chromium();
    const { targetInfos } = await browser.send("Target.getTargets");
    const target = targetInfos.find(({ url }) => OUR_PAGE.test(url) && url.includes(address));
    return target && pages.get(target.targetId);
  };

  return {
    env: { ...env, PATH: `${directory}${delimiter}${env.PATH}` },
    async window(address = "", ms = 15_000) {
      const end = Date.now() + ms;
      while (Date.now() < end) {
        const page = await findPage(address).catch(() => undefined);
        if (page) return drive(() => page);
        await sleep(50);
      }
      throw new Error(`The program opened no window "${address}" within ${ms} ms.`);
    },
    async close() {
      tapped?.socket.destroy();
      await rm(directory, { recursive: true, force: true });
    },
  };
}

interface TappedChromium {
  socket: Socket;
  browser: Session;
  pages: Map<string, Session>;
}

/** Not one that still waits for its page. */
const OUR_PAGE = new RegExp(`^${PAGE_ORIGIN}/(?!window-)`);

function connectTo(path: string): Promise<TappedChromium> {
  return new Promise((resolve, reject) => {
    const socket = connect(path, () => {
      const pipe = speakOverPipe(socket, socket);
      const pages = new Map<string, Session>();
      pipe.browser.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
        pages.set(targetInfo.targetId, pipe.session(sessionId));
      });
      resolve({ socket, browser: pipe.browser, pages });
    });
    socket.once("error", reject);
  });
}
