import type { JobAssignment } from "@zova/contracts/jobs/job-assignment";
import { CrewRole, roleCatalog } from "@zova/contracts/roles/crew-role";
import {
  type LaneProfile,
  laneProfileSchema,
  type McpServerEntry,
  PermissionMode,
  SandboxMode,
} from "@zova/contracts/vendors/lane-profile";

/** How the job's agent is launched: as its harness says, else as the operator set it; never with more than its role may do. */
export function jobProfile({ job, profile, harness }: JobAssignment): LaneProfile {
  const wanted = laneProfileSchema.parse({ ...profile, ...harness?.profileOverlay });
  const role = CrewRole.safeParse(job.role).data;
  return {
    ...wanted,
    // The lane's model is its workers'; who leads the chat is chosen with each turn.
    model: job.model ?? (job.capabilityMode === "orchestrator" ? undefined : wanted.model),
    ...(role && {
      sandbox: lesser(SandboxMode.options, wanted.sandbox, roleCatalog[role].maxSandbox),
      permissionMode: lesser(PermissionMode.options, wanted.permissionMode, roleCatalog[role].maxPermissionMode),
    }),
  };
}

/** In a copy of the files that is the task's alone, edits need nobody's word; commands still do. */
export function inOwnTree(profile: LaneProfile): LaneProfile {
  const { permissionMode = "default" } = profile;
  return permissionMode === "default" ? { ...profile, permissionMode: "auto-edits" } : profile;
}

export function withOwnTools(profile: LaneProfile, ownTools: McpServerEntry): LaneProfile {
  const others = profile.mcpServers.filter(({ name }) => name !== ownTools.name);
  return { ...profile, mcpServers: [...others, ownTools] };
}

/** The options go from the least to the most permissive. */
function lesser<Option>(options: readonly Option[], wanted: Option | undefined, most: Option): Option | undefined {
  if (wanted === undefined) return most === options[0] ? most : undefined;
  return options.indexOf(wanted) < options.indexOf(most) ? wanted : most;
}
