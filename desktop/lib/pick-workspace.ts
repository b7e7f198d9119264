import { homedir } from "node:os";
import { dirname } from "node:path";
import type { ZovaApiClient } from "@zova/client/api-client";
import type { Shell, ShellWindow } from "@zova/shell/shell";

/** The folder that a chat shall work in; null when the operator chose none. */
export async function pickWorkspace(
  shell: Shell,
  client: ZovaApiClient,
  window: ShellWindow | undefined,
): Promise<string | null> {
  // Projects mostly lie beside each other.
  const [latest] = await client.listChats().catch(() => []);
  const startIn = latest ? dirname(latest.workspacePath) : homedir();
  return shell.pickDirectory({ title: "Pick the folder your crew works in", startIn }, window);
}
