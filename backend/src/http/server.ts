/*
 * Serves the operations table over HTTP on the loopback address. A request passes the check for
 * local programs, the authentication and the row's access check before its body is read; then its
 * input is parsed and kept within the sender's chat, and the handler runs. Whatever is thrown on
 * the way becomes an answer through refusalOf. The set of open calls is shared between the routes
 * and close, which uses it to end waits and to see when the last answer is out.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { type OperationName, operations } from "@zova/client/operations";
import type { Operation } from "@zova/client/operations/operation";
import Fastify, { type FastifyInstance, type FastifyReply, type FastifyRequest } from "fastify";
import { handlers } from "../handlers.ts";
import { log } from "../log.ts";
import type { Store } from "../storage/store.ts";
import { requireAccess, requireKnownSender } from "./access.ts";
import { authenticate, type Principal, type TokenDigests } from "./authenticate.ts";
import type { Call } from "./call.ts";
import { keepWithinChat } from "./partition.ts";
import { readInput } from "./read-input.ts";
import { type Refusal, refuse } from "./refusal.ts";
import { refusalOf } from "./refusal-of.ts";
import { requireLocalProgram } from "./require-local-program.ts";

export interface Server {
  /** Takes the first free port of the list; 0 stands for any. */
  listen(ports: readonly number[]): Promise<number>;
  /** Ends waits with what they have, lets running answers finish, refuses all others. */
  close(): Promise<void>;
}

const CLOSE_WITHIN_MS = 2000;

export function createServer(store: Store, tokens: TokenDigests): Server {
  // One controller for each call from the time its input is accepted until its response closes.
  const open = new Set<AbortController>();
  let closing = false;
  const app = Fastify({
    bodyLimit: 1024 * 1024,
    exposeHeadRoutes: false,
    forceCloseConnections: true,
    return503OnClosing: false,
    routerOptions: { ignoreTrailingSlash: true, maxParamLength: 1000 },
  });
  // Leaves JSON as the only body that is parsed; other types get Fastify's 415. Browser pages can
  // send text/plain to another origin without a preflight.
  app.removeContentTypeParser("text/plain");
  app.decorateRequest("principal");
  // Runs for unknown routes too, so the not-found handler can rely on request.principal.
  app.addHook("onRequest", async (request) => {
    requireLocalProgram(request);
    if (closing) refuse(503, "brain.stopping", "ZOVA's local service is stopping.", { retryable: true });
    request.principal = authenticate(store, tokens, request.headers);
  });
  app.setErrorHandler((error, _request, reply) => sendRefusal(reply, refusalOf(error)));
  app.setNotFoundHandler((request) => {
    requireKnownSender(request.principal);
    refuse(404, "route.not_found", "This version of ZOVA's local service doesn't know that request.");
  });
  for (const name of Object.keys(handlers) as OperationName[]) addRoute(app, store, open, name);

  return {
    listen: (ports) => listenOnFirstFree(app, ports),
    close: async () => {
      // Must be set before the aborts, or a request that arrives during the wait below would still
      // be let in.
      closing = true;
      // An abort doesn't take a call out of the set; that happens when its response closes. The
      // loop therefore waits for the answers themselves, at most two seconds, and app.close then
      // cuts the connections that remain.
      for (const call of open) call.abort();
      const latest = performance.now() + CLOSE_WITHIN_MS;
      while (open.size > 0 && performance.now() < latest) await sleep(10);
      await app.close();
    },
  };
}

declare module "fastify" {
  interface FastifyRequest {
    principal: Principal;
  }
}

function addRoute(app: FastifyInstance, store: Store, open: Set<AbortController>, name: OperationName): void {
  const row: Operation = operations[name];
  const handle = handlers[name] as (call: Call) => unknown;
  app.route({
    method: row.method,
    url: row.path,
    ...(row.bodyLimit && { bodyLimit: row.bodyLimit }),
    // Before the body is read: a stranger can't make the brain take in megabytes.
    preParsing: async (request) => requireAccess(row, request.principal),
    handler: async (request: FastifyRequest, reply: FastifyReply) => {
      const { principal } = request;
      const input = readInput(row, request);
      // Changes input in place: a chatId that was left out may be filled in, so this must come
      // before the handler gets it.
      keepWithinChat(store, principal, row.input.shape, input);
      const wait = new AbortController();
      open.add(wait);
      // Fires after a complete answer as well as when the caller goes away, so the signal is
      // aborted at the end of every call that gets this far.
      reply.raw.once("close", () => {
        open.delete(wait);
        wait.abort();
      });
      // An error from the handler and an answer that its row's schema rejects both reach the error
      // handler; the second is logged and sent as a 500.
      const answer = await handle({ name, input, principal, store, signal: wait.signal } as Call);
      // One member too many makes the desktop drop the whole answer, so a wrong one never leaves.
      return row.answer.parse(answer);
    },
  });
}

function sendRefusal(reply: FastifyReply, { status, code, message, extra }: Refusal): FastifyReply {
  return reply.status(status).send({ code, message, ...extra });
}

/**
 * Tries the ports in order. With [4000, 0] a taken 4000 leads to a port that the system picks; an
 * empty list does so at once.
 */
async function listenOnFirstFree(app: FastifyInstance, ports: readonly number[]): Promise<number> {
  const [port = 0, ...others] = ports;
  try {
    const address = await app.listen({ host: "127.0.0.1", port });
    // Read from the address, because for port 0 the real number is known only after listening.
    return Number(new URL(address).port);
  } catch (error) {
    // Only a taken port is worth another try. Other errors, and a taken last port, go to the
    // caller.
    if ((error as NodeJS.ErrnoException).code !== "EADDRINUSE" || others.length === 0) throw error;
    log("info", `port ${port} is taken by another program`);
    return listenOnFirstFree(app, others);
  }
}
