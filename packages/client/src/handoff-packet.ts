/*
 * Sorts a stored packet by whether it is there, can be read and calls itself degraded. A packet is
 * handed back only for the two typed contracts.
 */
import { HandoffPacket } from "@zova/contracts/work/handoff";
import { parseJson } from "./parse-json.ts";

type HandoffContract = "typed" | "typed_degraded" | "packet_parse_failed" | "prose_only";

/** How far the evidence in a stored packet can be relied on. */
export function classifyHandoffPacket(packetJson: unknown): { contract: HandoffContract; packet?: HandoffPacket } {
  if (packetJson === null || packetJson === undefined || packetJson === "") return { contract: "prose_only" };
  const parsed = HandoffPacket.safeParse(typeof packetJson === "string" ? parseJson(packetJson) : packetJson);
  if (!parsed.success) return { contract: "packet_parse_failed" };
  return { contract: parsed.data.degraded.flag ? "typed_degraded" : "typed", packet: parsed.data };
}

/**
 * "prose_only" is not degraded: no packet was stored, so none was damaged.
 */
export function handoffContractIsDegraded(contract: HandoffContract): boolean {
  return contract === "typed_degraded" || contract === "packet_parse_failed";
}
