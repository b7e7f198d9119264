/*
 * Handles a link from the terminal by its kind: a web address goes to the external opener, a path
 * is shown in its folder, and the rest is refused with an error. An address is judged by its text
 * alone, while a path needs the selected chat's workspace first.
 */
import { resolve, sep } from "node:path";
import type { Shell } from "@zova/shell/shell";
import { requireActiveRendererChat } from "./renderer-chat-scope.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import type { ChatDesk } from "./selected-chat.ts";

/** Links that agents print. Only web pages are opened; a file is shown in its folder, and never run. */
export function registerTerminalLinks(
  { handle }: RequestHandlers,
  desk: ChatDesk & { readonly shell: Pick<Shell, "openExternal" | "showInFolder"> },
): void {
  handle("terminal.openLink", async ({ target }) => {
    if (target?.kind === "url") {
      if (!isAllowedTerminalLinkUrl(target.url)) throw new Error("Refusing to open an untrusted terminal link.");
      return desk.shell.openExternal(target.url);
    }
    // A missing target also ends here, because the optional access yields undefined for its kind.
    if (target?.kind !== "path") throw new Error("Refusing to open an unrecognized terminal link target.");
    const { workspacePath } = await requireActiveRendererChat(desk.client, desk.selection.chatId);
    if (!isWithinWorkspaceRoot(target.absolutePath, workspacePath)) {
      throw new Error("Refusing to open a terminal link path outside the bound workspace.");
    }
    return desk.shell.showInFolder(target.absolutePath);
  });
}

function isAllowedTerminalLinkUrl(text: string): boolean {
  if (!URL.canParse(text)) return false;
  // The constructor throws on text it can't parse, hence the test before it.
  const { protocol, username, password } = new URL(text);
  return ["http:", "https:"].includes(protocol) && !username && !password;
}

function isWithinWorkspaceRoot(path: string, root: string): boolean {
  const [inner, outer] = [resolve(path), resolve(root)];
  // The separator matters: /work/app-old starts with /work/app but doesn't lie in it. resolve has
  // already folded "..", so /work/app/../x is compared as /work/x.
  return inner === outer || inner.startsWith(outer + sep);
}
