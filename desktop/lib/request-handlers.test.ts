import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { findChromium } from "@zova/shell";
import { openTestShell, type TestShell } from "@zova/shell/testing";
import { build, type Rolldown } from "vite";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { TERMINAL_PORT_CHANNEL } from "../shared/channels.ts";
import type { ZovaBridge } from "../shared/requests.ts";
import { createDeskAppearance, registerDeskAppearanceIpc } from "./desk-appearance.ts";
import { createRequestHandlers } from "./request-handlers.ts";

/** What the bridge gives the page. */
declare const zova: ZovaBridge;

describe.skipIf(!findChromium())("a page and its handlers", () => {
  const pageDir = mkdtempSync(join(tmpdir(), "zova-bridge-page-"));
  let tested: TestShell;

  beforeAll(async () => {
    writeFileSync(join(pageDir, "index.html"), "<!doctype html><title>Test</title>");
    const bundle = await build({
      configFile: join(import.meta.dirname, "../vite.bridge.config.ts"),
      logLevel: "error",
      build: { write: false },
    });
    const [{ output }] = bundle as Rolldown.RolldownOutput[] as [Rolldown.RolldownOutput];
    tested = await openTestShell({ pageDir, bridgeSource: output[0].code });

    const { requests, theme } = tested.shell;
    const handlers = createRequestHandlers(requests);
    registerDeskAppearanceIpc(handlers, createDeskAppearance(theme), { mayOwn: () => true });
    handlers.handle("steerDispatch", ({ jobId, message }) => {
      throw new Error(`${jobId} can't be told "${message}".`);
    });
    handlers.onOpenTerminal(({ sessionId, requestId }, { sender }) => {
      const port = tested.shell.createPort();
      port.onFrame((frame) => port.write({ echo: frame }));
      sender.push(TERMINAL_PORT_CHANNEL, { sessionId, requestId }, port);
      port.write("welcome");
    });
    handlers.refuseUnbuilt();
  });
  afterAll(async () => {
    await tested?.close();
    rmSync(pageDir, { recursive: true });
  });

  test("answers, refusals and terminal frames cross the bridge", async () => {
    const page = await tested.open();
    expect(await page.evaluate(() => zova.setDeskTheme("dark"))).toMatchObject({ themeSource: "dark", seq: 1 });

    const refusals = await page.evaluate(() => {
      const asked = [zova.steerDispatch("j", "go"), zova.getMissionReadiness({}), zova.setDeskTheme("pink" as "dark")];
      return Promise.all(asked.map((answer) => answer.catch((error: Error) => error.message)));
    });
    expect(refusals).toEqual([
      'j can\'t be told "go".',
      "This part of ZOVA is not built yet.",
      "desk theme must be light, dark or system",
    ]);

    const frames = await page.evaluate(async () => {
      const terminal = await zova.terminal.open("t", { file: "shell", cwd: "." });
      const received: unknown[] = [];
      await new Promise<void>((done) => {
        terminal.onFrame((frame) => {
          if (received.push(frame) === 2) done();
        });
        terminal.post("ls");
      });
      return received;
    });
    expect(frames).toEqual(["welcome", { echo: "ls" }]);
  });
});
