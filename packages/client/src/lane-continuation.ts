import { isVendorId, type VendorId } from "@zova/contracts/vendors/vendor-id";
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import type { HandoffRecord } from "@zova/contracts/work/handoff-record";
import { classifyHandoffPacket } from "./handoff-packet.ts";

interface Continuation {
  chatId: string;
  vendor: string;
  /** Oldest first. */
  handoffs: readonly Pick<HandoffRecord, "id" | "packetJson">[];
  /** Absent when nobody knows which agents are ready. */
  readyVendors?: readonly string[];
}

interface ContinuationInput {
  vendor: VendorId;
  capabilityMode: "orchestrator";
  chatId: string;
  brief: string;
  citedHandoffId: string;
}

/** The chat's next turn on another agent, which goes on from the newest handoff that can be read; else why there is none. */
export function buildLaneContinuation(wish: Continuation): ContinuationInput | { reason: string } {
  const { chatId, vendor, handoffs, readyVendors } = wish;
  if (!isVendorId(vendor)) return { reason: `ZOVA knows no agent named ${vendor}.` };
  if (readyVendors && !readyVendors.includes(vendor)) {
    return { reason: `${vendorLabel(vendor)} isn't ready: look at its status in the settings.` };
  }
  const newest = handoffs
    .map(({ id, packetJson }) => ({ id, packet: classifyHandoffPacket(packetJson).packet }))
    .findLast(({ packet }) => packet);
  if (!newest?.packet) return { reason: "No session of this mission has left a handoff to go on from." };
  return {
    vendor,
    capabilityMode: "orchestrator",
    chatId,
    brief: `GOAL: ${newest.packet.taskGoal}\n\nAnother agent worked on this before. Read its handoff first, then go on.`,
    citedHandoffId: newest.id,
  };
}
