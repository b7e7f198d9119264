/*
 * Merges the groups of tools into one table and picks from it what a seat is offered. The mode
 * leads to a tier, which is a list of names, and toolsFor keeps the entries that the tier names,
 * in the table's order.
 */
import type { ControlPlaneTool } from "@zova/contracts/tools/capabilities";
import {
  AGENT_TOOL_TIER,
  ATTACHED_COORDINATOR_MODE,
  DIRECT_COORDINATOR_TOOL_TIER,
  GATED_COORDINATOR_TOOL_TIER,
  type McpToolTier,
  PROPAGATABLE_TOOLS,
} from "@zova/contracts/tools/tiers";
import type { Tool } from "./tool.ts";
import { crewTools } from "./tools/crew.ts";
import { peerTools } from "./tools/peers.ts";
import { questionTools } from "./tools/questions.ts";
import { taskTools } from "./tools/tasks.ts";
import { workerTools } from "./tools/workers.ts";
import { workflowTools } from "./tools/workflows.ts";

/** Everything that an agent can ask of ZOVA. */
const tools: Partial<Record<ControlPlaneTool, Tool>> = {
  ...crewTools,
  ...workerTools,
  ...taskTools,
  ...questionTools,
  ...peerTools,
  ...workflowTools,
};

const tiers: Readonly<Record<string, McpToolTier>> = {
  orchestrator: DIRECT_COORDINATOR_TOOL_TIER,
  [ATTACHED_COORDINATOR_MODE]: GATED_COORDINATOR_TOOL_TIER,
  delegate: PROPAGATABLE_TOOLS,
};

/** What an agent in this seat is offered. The brain refuses whatever else it tries. */
export function toolsFor(mode: string): [name: string, tool: Tool][] {
  // Object.hasOwn keeps a mode such as "toString" from finding an inherited member. A mode without
  // an entry, such as "worker", gets the agents' tier.
  const tier = (Object.hasOwn(tiers, mode) && tiers[mode]) || AGENT_TOOL_TIER;
  return Object.entries(tools).filter(([name]) => tier.includes(name));
}
