import type { JobAssignment } from "@zova/contracts/jobs/job-assignment";
import { type LaneProfile, laneProfileSchema, type McpServerEntry } from "@zova/contracts/vendors/lane-profile";

/** How the job's agent is launched: as its harness says, with ZOVA's own tools. */
export function jobProfile({ job, harness }: JobAssignment, ownTools: McpServerEntry): LaneProfile {
  const overlay = harness?.profileOverlay ?? {};
  return laneProfileSchema.parse({
    ...overlay,
    model: job.model ?? overlay.model,
    mcpServers: [...(overlay.mcpServers ?? []).filter(({ name }) => name !== ownTools.name), ownTools],
  });
}
