export interface CrewConfig {
  orchestratorVendor: string;
  /** Empty: the vendor chooses. */
  orchestratorModel: string;
  orchestratorEffort: OrchestratorEffort;
  /** What each vendor last ran with while it held the orchestrator's seat. */
  orchestratorByVendor: Record<string, { model: string; effort: OrchestratorEffort }>;
  laneDefaults: Record<CrewLaneVendor, { model: string; effort: LaneEffort }>;
}

export const CREW_LANE_VENDORS = ["claude-code", "codex", "cursor", "kiro"] as const;
export type CrewLaneVendor = (typeof CREW_LANE_VENDORS)[number];

export const ORCHESTRATOR_EFFORTS = ["low", "medium", "high", "xhigh", "max"] as const;
export type OrchestratorEffort = (typeof ORCHESTRATOR_EFFORTS)[number];

export type LaneEffort = "low" | "medium" | "high";
