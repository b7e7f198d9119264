import type { brainOperations } from "@zova/client/operations/brain";
import { digestOf } from "../digest-of.ts";
import { githubStatus } from "../github/credential.ts";
import type { Handlers } from "../http/call.ts";
import { getRunner } from "../runners/runner-hosts.ts";
import { notePresence } from "./presence.ts";
import { runtimeIdentity } from "./runtime-identity.ts";

export const brainHandlers: Handlers<keyof typeof brainOperations> = {
  health: () => ({ status: "ok", runtime: runtimeIdentity() }),
  // The memory graph lies in the database, which is open before anybody can ask.
  getGraphReadiness: () => ({ state: "ready" }),
  getRevision: ({ store }) => {
    const facts = [
      process.pid,
      performance.timeOrigin,
      store.revision(),
      getRunner(store).live,
      githubStatus(store.now()),
    ];
    return { revision: digestOf(JSON.stringify(facts)) };
  },
  getRunner: ({ store, input }) => getRunner(store, input.host),
  noteHumanPresent: () => {
    notePresence();
    return { ok: true };
  },
};
