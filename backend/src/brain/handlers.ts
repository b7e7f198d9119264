import type { brainOperations } from "@zova/client/operations/brain";
import { digestOf } from "../digest-of.ts";
import { githubStatus } from "../github/credential.ts";
import type { Handlers } from "../http/call.ts";
import { getRunner } from "../runners/runner-hosts.ts";
import { ANY_CHANGE, type Store } from "../storage/store.ts";
import { notePresence } from "./presence.ts";
import { runtimeIdentity } from "./runtime-identity.ts";

/** For what changes without a write: a runner that falls silent, a sign-in that ends. */
const LOOK_EVERY_MS = 2000;

export const brainHandlers: Handlers<keyof typeof brainOperations> = {
  health: () => ({ status: "ok", runtime: runtimeIdentity() }),
  // The memory graph lies in the database, which is open before anybody can ask.
  getGraphReadiness: () => ({ state: "ready" }),
  getRevision: async ({ store, input: { since, waitMs }, signal }) => {
    const until = performance.now() + waitMs;
    while (revisionOf(store) === since && performance.now() < until && !signal.aborted) {
      await store.wait(ANY_CHANGE, LOOK_EVERY_MS, signal);
    }
    return { revision: revisionOf(store) };
  },
  getRunner: ({ store, input }) => getRunner(store, input.host),
  noteHumanPresent: () => {
    notePresence();
    return { ok: true };
  },
};

function revisionOf(store: Store): string {
  const facts = [
    process.pid,
    performance.timeOrigin,
    store.revision(),
    getRunner(store).live,
    githubStatus(store.now()),
  ];
  return digestOf(JSON.stringify(facts));
}
