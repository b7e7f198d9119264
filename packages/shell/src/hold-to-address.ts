import type { Session } from "./chromium-pipe.ts";

/** Lets a page load this one address (and whatever that page itself asks for), and nothing in its place. */
export function holdToAddress(session: Session, address: string): void {
  session.on("Fetch.requestPaused", ({ requestId, request }) => {
    // The window opened at this address with a mark of its own; its page is asked for right after.
    const isOpening = request.urlFragment?.startsWith("#window-");
    if (request.url === address && !isOpening) session.tell("Fetch.continueRequest", { requestId });
    else session.tell("Fetch.failRequest", { requestId, errorReason: "Aborted" });
  });
  session.tell("Fetch.enable", { patterns: [{ urlPattern: "*", resourceType: "Document" }] });
}
