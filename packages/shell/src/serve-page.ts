/*
 * Answers the paused requests of a page from a folder on disk, in place of a server. Files go out
 * with a content type, a policy and no caching, other origins are aborted, and a missing document
 * is also reported to the caller. The listener is set before pausing is switched on, so that no
 * early request is missed.
 */
import { readFile } from "node:fs/promises";
import { extname, join, sep } from "node:path";
import type { EventOf, Session } from "./chromium-pipe.ts";
import { PAGE_ORIGIN } from "./page/page-script.ts";

const TYPES: Record<string, string> = {
  ".css": "text/css",
  ".html": "text/html; charset=utf-8",
  ".ico": "image/x-icon",
  ".jpg": "image/jpeg",
  ".js": "text/javascript",
  ".json": "application/json",
  ".mp3": "audio/mpeg",
  ".ogg": "audio/ogg",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".txt": "text/plain; charset=utf-8",
  ".wasm": "application/wasm",
  ".wav": "audio/wav",
  ".webp": "image/webp",
  ".woff2": "font/woff2",
};

/** Scripts and requests only of our own; the sandbox also stops new windows and downloads. */
const POLICY = [
  "default-src 'none'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "media-src 'self' data:",
  "font-src 'self'",
  "connect-src 'self'",
  "base-uri 'none'",
  "sandbox allow-scripts allow-same-origin allow-modals allow-forms",
].join("; ");

/** Answers a page's requests from the built files; whatever leads elsewhere is refused and the page stays. */
export function servePage(session: Session, pageDir: string, onMissingPage: (url: string) => void): void {
  const answer = async ({ requestId, resourceType, request }: EventOf<"Fetch.requestPaused">): Promise<unknown> => {
    const url = new URL(request.url);
    // Every window opens at such an address before it gets its page.
    const isOpening = url.pathname.startsWith("/window-");
    if (url.origin !== PAGE_ORIGIN || isOpening)
      return session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });

    const file = await readPageFile(pageDir, url.pathname);
    if (file) return session.send("Fetch.fulfillRequest", { requestId, ...fileAnswer(url.pathname, file) });
    // A missing image or script is a plain 404 and the page goes on; only a missing document fails
    // the load.
    if (resourceType !== "Document") return session.send("Fetch.fulfillRequest", { requestId, responseCode: 404 });
    onMissingPage(request.url);
    return session.send("Fetch.failRequest", { requestId, errorReason: "Failed" });
  };
  session.on("Fetch.requestPaused", (event) => void answer(event).catch(() => {}));
  session.tell("Fetch.enable", { patterns: [{ urlPattern: "*" }] });
}

/**
 * The protocol takes bodies as base64. An extension without an entry in `TYPES` goes out as plain
 * bytes.
 */
const fileAnswer = (pathname: string, file: Buffer) => ({
  responseCode: 200,
  responseHeaders: [
    { name: "Content-Type", value: TYPES[extname(pathname)] ?? "application/octet-stream" },
    { name: "Content-Security-Policy", value: POLICY },
    { name: "Cache-Control", value: "no-store" },
  ],
  body: file.toString("base64"),
});

async function readPageFile(pageDir: string, pathname: string): Promise<Buffer | null> {
  try {
    const path = join(pageDir, decodeURIComponent(pathname));
    // Checked after decoding, because `/..%2Fx` leads out of the folder only then. The separator
    // keeps a neighbour such as `page-old` from passing for `page`; `pageDir` must be normalized
    // and end without one, or nothing matches.
    return path.startsWith(pageDir + sep) ? await readFile(path) : null;
  } catch {
    // A malformed escape such as `%zz`, a folder and an absent file all count as missing.
    return null;
  }
}
