/*
 * Runs a shell script in a real terminal, which echoes its input, `TERM` and window size.
 */
import { expect, test, vi } from "vitest";
import { loadRunnerPtySpawn } from "./runner-pty.ts";

test("runs a program in a real terminal", async () => {
  const log = vi.fn();
  const ptySpawn = await loadRunnerPtySpawn(log);
  expect(log).not.toHaveBeenCalled();
  const script = 'read line; echo "$line $TERM $(stty size)"; exit 3';
  const pty = ptySpawn!({
    file: "/bin/sh",
    args: ["-c", script],
    cols: 90,
    rows: 20,
    env: { PATH: process.env.PATH ?? "" },
  });
  let output = "";
  pty.onData((data) => {
    output += data;
  });
  const exited = new Promise((resolve) => pty.onExit(resolve));
  pty.write("hello\r");
  expect(await exited).toEqual({ exitCode: 3 });
  // `stty size` prints rows before columns, so 90 by 20 reads "20 90". The terminal turns the
  // carriage return into the newline `read` needs.
  expect(output).toContain("hello xterm-256color 20 90");
});
