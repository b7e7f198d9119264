import type { FastifyRequest } from "fastify";
import { refuse } from "./refusal.ts";

/**
 * Pages in a browser can reach this port too. They always send an origin or say which site they are;
 * a name that a page's owner points at this machine shows in the host.
 */
export function requireLocalProgram(request: FastifyRequest): void {
  const { host, origin, "sec-fetch-site": site } = request.headers;
  const { remoteAddress, localPort } = request.socket;
  if (remoteAddress !== "127.0.0.1") refuse(403, "local_only", "Only programs on this machine can ask.");
  if (host !== `127.0.0.1:${localPort}` && host !== `localhost:${localPort}`) {
    refuse(403, "local.host_refused", "This request names another host.");
  }
  if (origin !== undefined || site !== undefined) {
    refuse(403, "local.origin_refused", "Web pages can't talk to ZOVA's local service.");
  }
}
