/*
 * Connects the crew operations to the functions that carry them out, picking from each call the
 * arguments they take. Assigning roles and saving a lane profile run inside store.write; the
 * others call their function directly.
 */
import type { crewOperations } from "@zova/client/operations/crew";
import type { Handlers } from "../http/call.ts";
import { getLaneProfile, listLanes, putLaneProfile } from "../vendors/lane-profiles.ts";
import { getVendorModels } from "../vendors/vendor-models.ts";
import { assignCrewRoles, getCrewRoles } from "./crew-roles.ts";
import { getLiveAgents } from "./live-agents.ts";

export const crewHandlers: Handlers<keyof typeof crewOperations> = {
  getCrewRoles: ({ store, input }) => getCrewRoles(store, input.chatId),
  // Takes the whole call, since the principal decides whose pins these become.
  assignCrewRoles: (call) => call.store.write(() => assignCrewRoles(call)),
  getLiveAgents: ({ store, input }) => getLiveAgents(store, input.chatId),
  listLanes: () => ({ lanes: listLanes() }),
  getLaneProfile: ({ store, input }) => getLaneProfile(store, input.laneId),
  putLaneProfile: ({ store, input }) => store.write(() => putLaneProfile(store, input.laneId, input.profile)),
  getVendorModels: ({ store, input }) => getVendorModels(store, input.vendor, input.refresh),
};
