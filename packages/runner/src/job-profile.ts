import type { JobAssignment } from "@zova/contracts/jobs/job-assignment";
import { type LaneProfile, laneProfileSchema, type McpServerEntry } from "@zova/contracts/vendors/lane-profile";

/** How the job's agent is launched: as its harness says, else as the operator set it, with ZOVA's own tools. */
export function jobProfile({ job, profile, harness }: JobAssignment, ownTools: McpServerEntry): LaneProfile {
  const wanted = { ...profile, ...harness?.profileOverlay };
  return laneProfileSchema.parse({
    ...wanted,
    model: job.model ?? wanted.model,
    mcpServers: [...wanted.mcpServers.filter(({ name }) => name !== ownTools.name), ownTools],
  });
}
