import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { CrewRole } from "@zova/contracts/roles/crew-role";
import { isCoordinatorCapabilityMode } from "@zova/contracts/tools/tiers";
import type { Principal } from "../http/authenticate.ts";
import { refuse } from "../http/refusal.ts";
import { callingJob } from "../jobs/calling-job.ts";
import type { Store } from "../storage/store.ts";

export type CrewMember = DispatchJob & { chatId: string };

/** The agent that asks, as one of those who work in its chat. */
export function callingMember(store: Store, principal: Principal): CrewMember {
  const job = callingJob(store, principal);
  const { chatId } = job;
  return chatId === null
    ? refuse(409, "peer.no_chat", "This agent works alone, outside of any chat.")
    : { ...job, chatId };
}

/** Who was given no role does the work itself. */
export function roleOf({ capabilityMode, role }: Pick<DispatchJob, "capabilityMode" | "role">): CrewRole {
  if (isCoordinatorCapabilityMode(capabilityMode)) return "orchestrator";
  return CrewRole.safeParse(role).data ?? "implementer";
}

/** The name of the agent's seat in the fleet, as the operator sees it. */
export function nameOf(store: Store, { agentId }: Pick<DispatchJob, "agentId">): string | undefined {
  return store.get<{ name: string }>("SELECT name FROM fleet_agents WHERE id = ?", [agentId])?.name;
}
