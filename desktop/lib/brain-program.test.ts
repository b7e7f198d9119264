/*
 * Takes the built brain program through its whole life under several supervisors that share one
 * data directory. The first starts it and the second adopts it; after a kill it must come back,
 * and after a hand-over it must live on without its supervisor. A last supervisor then adopts and
 * stops it. The steps build on each other, so their order matters.
 */
import { mkdtempSync, readFileSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { isProcessAlive, readLockfile } from "@zova/client";
import { areBuilt, programs } from "@zova/client/testing/programs";
import { expect, onTestFinished, test, vi } from "vitest";
import { BrainSupervisor } from "./brain.ts";

test.runIf(areBuilt)(
  "the built brain starts, is adopted, comes back after a kill and outlives a hand-over",
  async () => {
    const dataDir = realpathSync(mkdtempSync(join(tmpdir(), "zova-built-brain-")));
    vi.stubEnv("ZOVA_BRAIN_ENTRY", programs.brain);
    const log: string[] = [];
    const supervisors: BrainSupervisor[] = [];
    // The supervisors stop before the directory goes, since a brain may still be writing there if
    // a check failed midway.
    onTestFinished(async () => {
      for (const supervisor of supervisors) await supervisor.stop();
      vi.unstubAllEnvs();
      rmSync(dataDir, { recursive: true, force: true });
    });
    const onChange = vi.fn();
    const supervise = () => {
      const supervisor = new BrainSupervisor({
        dataDir,
        appVersion: "0.1.0",
        onChange,
        onLog: (line) => log.push(line),
      });
      supervisors.push(supervisor);
      return supervisor;
    };
    // Read from the lockfile each time, because the pid changes when the brain is started again.
    const pid = () => readLockfile(dataDir)?.pid ?? 0;

    const own = supervise();
    const coords = await own.start();
    expect(coords?.token).toMatch(/^[0-9a-f]{64}$/);
    const chats = await fetch(`${coords?.base}/api/chats`, { headers: { authorization: `Bearer ${coords?.token}` } });
    expect(await chats.json()).toEqual({ chats: [] });

    const second = supervise();
    expect(await second.start()).toEqual(coords);
    // All supervisors share one onChange, and the kill below has to cause exactly one call, so the
    // second lets go first.
    (await second.prepareDetach()).forget();

    const killed = pid();
    process.kill(killed, "SIGKILL");
    await vi.waitFor(() => expect(onChange).toHaveBeenCalledOnce(), 8000);
    // The brain that came back has a new pid but the same base.
    expect(onChange.mock.calls[0]?.[0].base).toBe(coords?.base);
    expect(pid()).not.toBe(killed);

    const handle = await own.prepareDetach();
    await handle.commit();
    handle.forget();
    const left = pid();
    // A brain that went down along with its supervisor would need a moment to exit; half a second
    // gives it that.
    await new Promise((resolve) => setTimeout(resolve, 500));
    expect(isProcessAlive(left)).toBe(true);

    const next = supervise();
    expect((await next.start())?.token).toBe(readLockfile(dataDir)?.token);
    next.prepareStop();
    await next.stop();
    expect(isProcessAlive(left)).toBe(false);
    expect(readLockfile(dataDir)).toBeUndefined();
    expect(log.filter((line) => line.includes("by force"))).toEqual([]);
    const written = readFileSync(join(dataDir, "logs", "brain.log"), "utf8");
    expect(written).not.toContain(coords?.token);
  },
);
