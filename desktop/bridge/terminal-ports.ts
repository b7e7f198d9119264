/*
 * Pairs each request to open a terminal with the port that answers it. A session has at most one
 * open pending, and an entry leaves the map when its port arrives, its time runs out or a newer
 * open replaces it.
 */
import type { PagePort, PageTransport } from "@zova/shell/shell";
import { OPEN_TERMINAL_CHANNEL, TERMINAL_PORT_CHANNEL } from "../shared/channels.ts";
import type { OpenTerminalRequest, TerminalSpawn } from "../shared/requests.ts";

const OPEN_TIMEOUT_MS = 10_000;

interface PendingOpen {
  /**
   * Tells this attempt from earlier ones for the same session.
   */
  requestId: string;
  resolve(port: PagePort): void;
  reject(reason: Error): void;
  timer: ReturnType<typeof setTimeout>;
}

/** Opens terminal views: a one-way request, answered by a port that is pushed to this window. */
export function createTerminalPorts(transport: PageTransport) {
  const pending = new Map<string, PendingOpen>();

  // Removes the entry and stops its timer together. A timer left running would later delete a
  // newer entry, since it deletes by session. With nothing pending it does nothing.
  function take(sessionId: string): PendingOpen | undefined {
    const open = pending.get(sessionId);
    pending.delete(sessionId);
    clearTimeout(open?.timer);
    return open;
  }

  transport.subscribe(TERMINAL_PORT_CHANNEL, (value, port) => {
    const { sessionId, requestId } = value as Pick<OpenTerminalRequest, "sessionId" | "requestId">;
    if (!port) return;
    // A port that nobody waits for any more would keep its terminal's reader alive.
    if (pending.get(sessionId)?.requestId !== requestId) return port.close();
    // The id matched just above, so the entry is there.
    take(sessionId)?.resolve(port);
  });

  return function open(sessionId: string, spawn: TerminalSpawn): Promise<PagePort> {
    // The older caller is rejected at once, not left waiting for a port that would now be closed.
    take(sessionId)?.reject(new Error(`terminal '${sessionId}' superseded by a newer open`));
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        pending.delete(sessionId);
        reject(new Error(`terminal channel '${sessionId}' did not open within ${OPEN_TIMEOUT_MS}ms`));
      }, OPEN_TIMEOUT_MS);
      const requestId = crypto.randomUUID();
      // Stored before the send, so that an answer finds its entry however soon it comes.
      pending.set(sessionId, { requestId, resolve, reject, timer });
      transport.send(OPEN_TERMINAL_CHANNEL, [{ sessionId, spawn, requestId } satisfies OpenTerminalRequest]);
    });
  };
}
