import { IsoTime } from "@zova/contracts/base/iso-time";
import { CrewRole } from "@zova/contracts/roles/crew-role";
import { RolePlan } from "@zova/contracts/roles/role-plan";
import { laneProfileSchema } from "@zova/contracts/vendors/lane-profile";
import { VendorId } from "@zova/contracts/vendors/vendor-id";
import { LiveAgentsView } from "@zova/contracts/work/live-agents";
import { z } from "zod";
import { operation } from "./operation.ts";

const laneId = z.string();
const line = z.string().trim().min(1);

const CrewRoles = z.strictObject({
  plan: RolePlan,
  /** "proposed" until somebody chose the roles. */
  planStatus: z.enum(["assigned", "proposed"]),
  /** The vendors that have a seat in the fleet; a lower cost is a cheaper agent. */
  lanes: z.array(z.strictObject({ vendor: VendorId, displayName: z.string(), costOrdinal: z.number() })),
  roleContracts: z.array(z.never()),
  roleContractsRead: z.strictObject({ status: z.literal("ok") }),
});

export const crewOperations = {
  /** Who does what in a chat. A chat that nobody knows gets the plan that any new one would have. */
  getCrewRoles: operation({
    method: "GET",
    path: "/api/crew/roles",
    access: "either",
    args: ["chatId"],
    input: z.strictObject({ chatId: z.string() }),
    answer: CrewRoles,
  }),
  /** Replaces the chat's choice. What the operator pinned, an orchestrator can't change. */
  assignCrewRoles: operation({
    method: "POST",
    path: "/api/crew/roles",
    access: "either",
    needs: "coordinator",
    args: [],
    input: z.strictObject({
      chatId: z.string(),
      roles: z.array(CrewRole).max(CrewRole.options.length),
      /** Of several vendors for one role the last one counts. */
      pinned: z
        .array(z.strictObject({ role: CrewRole, vendor: VendorId }))
        .max(32)
        .default([]),
      models: z
        .partialRecord(CrewRole, z.strictObject({ model: line.max(200).nullable(), effort: line.max(64).nullable() }))
        .default({}),
    }),
    answer: CrewRoles,
  }),
  /** The agents at work in a chat, those that ended last, and the free seats. */
  getLiveAgents: operation({
    method: "GET",
    path: "/api/crew/live-agents",
    access: "operator",
    args: ["chatId"],
    input: z.strictObject({ chatId: z.string() }),
    answer: LiveAgentsView,
  }),
  listLanes: operation({
    method: "GET",
    path: "/api/lanes",
    access: "operator",
    args: [],
    pick: "lanes",
    input: z.strictObject({}),
    answer: z.strictObject({ lanes: z.array(z.strictObject({ id: z.string(), key: VendorId })) }),
  }),
  /** How the lane's agents are launched. Version 0 is what holds before anybody set one. */
  getLaneProfile: operation({
    method: "GET",
    path: "/api/lanes/:laneId/profile",
    access: "operator",
    args: ["laneId"],
    input: z.strictObject({ laneId }),
    answer: z.strictObject({ profile: laneProfileSchema, version: z.int().min(0) }),
  }),
  putLaneProfile: operation({
    method: "PUT",
    path: "/api/lanes/:laneId/profile",
    access: "operator",
    args: ["laneId", "profile"],
    input: z.strictObject({ laneId, profile: laneProfileSchema }),
    answer: z.strictObject({ version: z.int().min(1) }),
  }),
  getVendorModels: operation({
    method: "GET",
    path: "/api/vendors/:vendor/models",
    access: "either",
    args: ["vendor"],
    timeoutMs: 20_000,
    input: z.strictObject({ vendor: VendorId, refresh: z.boolean().default(false) }),
    answer: z.strictObject({
      /** Whether ZOVA knows a list for this vendor at all. */
      declared: z.boolean(),
      models: z.array(
        z.strictObject({
          id: z.string(),
          label: z.string().optional(),
          tier: z.string(),
          /** The vendor runs it when none is named. */
          default: z.boolean().optional(),
          /** False for one that may not run governed work. */
          governable: z.boolean().optional(),
        }),
      ),
      allowCustom: z.boolean(),
      idShape: z.literal("provider-qualified").nullable(),
      discovery: z.strictObject({
        /** "registry": the list that ZOVA was built with. */
        source: z.enum(["registry", "vendor"]),
        listable: z.boolean(),
        stale: z.literal(true).optional(),
        discoveredAt: IsoTime.optional(),
        reason: z.string().optional(),
      }),
    }),
  }),
};
