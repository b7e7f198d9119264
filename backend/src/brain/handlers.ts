import type { brainOperations } from "@zova/client/operations/brain";
import type { Handlers } from "../http/call.ts";
import { getRunner } from "../runners/runner-hosts.ts";
import { notePresence } from "./presence.ts";
import { runtimeIdentity } from "./runtime-identity.ts";

export const brainHandlers: Handlers<keyof typeof brainOperations> = {
  health: () => ({ status: "ok", runtime: runtimeIdentity() }),
  // The memory graph lies in the database, which is open before anybody can ask.
  getGraphReadiness: () => ({ state: "ready" }),
  getRunner: ({ store, input }) => getRunner(store, input.host),
  noteHumanPresent: () => {
    notePresence();
    return { ok: true };
  },
};
