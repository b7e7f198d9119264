/*
 * Reads and stores the crew choice of a chat and turns it into a plan on demand. Only the choice
 * is kept, in role_choices; the plan is worked out again by planRoles from the vendors that have a
 * seat at that moment, so a change of the fleet shows up without a new assignment. Assigning
 * writes the row and then answers through the same read.
 */
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import { getOpenChat } from "../chats/chats.ts";
import { listSeatedVendors } from "../fleet/fleet.ts";
import type { Call } from "../http/call.ts";
import type { Store } from "../storage/store.ts";
import { planRoles, type RoleChoice, type RolePin, usualChoice } from "./role-plan.ts";

/**
 * Doesn't check that the chat exists: an id without a stored choice gets the usual crew, marked as
 * proposed.
 */
export function getCrewRoles(store: Store, chatId: string) {
  const lanes = listSeatedVendors(store);
  const choice = findChoice(store, chatId);
  return {
    plan: planRoles(chatId, choice ?? usualChoice, lanes),
    planStatus: choice ? ("assigned" as const) : ("proposed" as const),
    lanes: lanes.map((vendor) => ({
      vendor,
      displayName: String(vendorLabel(vendor)),
      costOrdinal: VENDOR_REGISTRY[vendor].cost,
    })),
    roleContracts: [],
    roleContractsRead: { status: "ok" as const },
  };
}

/** The operator's choice replaces the whole; an orchestrator's leaves the operator's pins as they are. */
export function assignCrewRoles({ store, input, principal }: Call<"assignCrewRoles">) {
  const chatId = getOpenChat(store, input.chatId).id;
  const by = principal.kind === "operator" ? "human" : "zova";
  const pins = input.pinned.map(({ role, vendor }): RolePin => {
    const { model = null, effort = null } = input.models[role] ?? {};
    return { role, vendor, model, effort, by };
  });
  // Kept pins go in after the new ones, and planRoles takes the last pin of a role. With a human
  // pin of kiro for reviewer, an orchestrator's codex for reviewer is stored but kiro stays.
  const kept = by === "human" ? [] : (findChoice(store, chatId)?.pins ?? []).filter((pin) => pin.by === "human");
  store.run(
    `INSERT INTO role_choices VALUES (?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET roles = excluded.roles, pins = excluded.pins, at = excluded.at`,
    // Of two pins for a role the later one counts.
    [chatId, JSON.stringify(input.roles), JSON.stringify([...pins, ...kept]), store.now()],
  );
  return getCrewRoles(store, chatId);
}

function findChoice(store: Store, chatId: string): RoleChoice | undefined {
  const row = store.get<{ roles: string; pins: string }>("SELECT roles, pins FROM role_choices WHERE chat_id = ?", [
    chatId,
  ]);
  return row && { roles: JSON.parse(row.roles), pins: JSON.parse(row.pins) };
}
