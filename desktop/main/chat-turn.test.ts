import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { agentTool } from "@zova/adapters/testing/agent-tool";
import { environmentFor } from "@zova/adapters/testing/environment-for";
import { startModelService } from "@zova/adapters/testing/model-service";
import type { Chat } from "@zova/contracts/chat/chat";
import type { StreamChunk } from "@zova/contracts/chat/stream-chunk";
import { findChromium } from "@zova/shell";
import { type Driver, tapChromium } from "@zova/shell/testing";
import { describe, expect, onTestFinished, test } from "vitest";
import type { DesktopState } from "../shared/desktop-state.ts";
import { processesIn } from "./testing/processes-in.ts";

const program = join(import.meta.dirname, "../dist/main/index.js");

describe.runIf(findChromium() && existsSync(program) && agentTool("claude"))("a chat, as its users have it", () => {
  test("a desktop that ends in mid-turn costs no word, and doubles none", async () => {
    const home = mkdtempSync(join(tmpdir(), "zova-turn-"));
    const service = await startModelService([
      { mcp: "zova/whoami" },
      { text: "Good morning.", delayMs: 4000 },
      { text: "Good night." },
    ]);
    const env: NodeJS.ProcessEnv = environmentFor("claude", service.port, home);
    const tap = await tapChromium(env);
    const workspacePath = join(home, "project");
    mkdirSync(workspacePath);
    let desktop: ChildProcess | undefined;
    onTestFinished(async () => {
      for (const pid of processesIn(home)) process.kill(pid, "SIGKILL");
      await tap.close();
      await service.close();
      rmSync(home, { recursive: true, force: true, maxRetries: 10, retryDelay: 200 });
    });

    async function start(): Promise<Driver> {
      desktop = spawn(process.execPath, [program], { env: tap.env, stdio: "inherit" });
      const page = await tap.window();
      await page.waitFor("window.zova");
      await expect.poll(async () => (await stateOf(page)).runnerLive, { timeout: 20_000 }).toBe(true);
      return page;
    }
    const ask = <Answer>(page: Driver, method: string, sent: object) =>
      page.evaluate<Answer>(`zova.${method}(${JSON.stringify(sent)})`);

    let page = await start();
    const { id: chatId } = await ask<Chat>(page, "createChat", { workspacePath });
    void ask(page, "sendMessage", { chatId, message: "good morning" }).catch(() => {});
    await expect.poll(() => service.requests.length, { timeout: 20_000 }).toBeGreaterThan(1);
    desktop?.kill("SIGTERM");
    await once(desktop as ChildProcess, "exit");

    page = await start();
    await page.evaluate(`zova.selectChat(${JSON.stringify(chatId)})`);
    const read = async () => {
      const chunks = await ask<StreamChunk[]>(page, "streams", { taskId: chatId });
      return chunks.flatMap(({ kind, content }) => (kind === "activity" ? [] : content));
    };
    await expect.poll(read, { timeout: 20_000 }).toEqual(["[you] good morning", "Good morning."]);
    const isOver = async () => (await stateOf(page)).dispatchJobs.every(({ endedAt }) => endedAt !== null);
    await expect.poll(isOver, { timeout: 20_000 }).toBe(true);
    expect(await ask(page, "sendMessage", { chatId, message: "good night" })).toEqual({ ok: true });
    expect((await read()).slice(2)).toEqual(["[you] good night", "Good night."]);
  }, 90_000);
});

const stateOf = (page: Driver) => page.evaluate<DesktopState>("zova.getState()");
