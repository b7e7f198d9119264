import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { JobAssignment } from "@zova/contracts/jobs/job-assignment";
import type { JobSeat } from "@zova/contracts/jobs/job-seat";
import { MCP_SERVER_NAME } from "@zova/contracts/tools/mcp-name";
import type { McpServerEntry } from "@zova/contracts/vendors/lane-profile";
import type { JobHost } from "./job-run.ts";

/**
 * ZOVA's own tools for one agent. Its token stands in a private file that ends with the job, so that neither the
 * vendor's configuration nor a list of processes shows it.
 */
export function seatAgent({ job, token }: JobAssignment, runDir: string, host: JobHost): McpServerEntry {
  const path = join(runDir, "seat.json");
  const seat: JobSeat = { apiBase: host.apiBase, apiToken: token, jobId: job.id };
  writeFileSync(path, JSON.stringify(seat), { mode: 0o600 });
  return {
    name: MCP_SERVER_NAME,
    command: process.execPath,
    args: [host.agentTools],
    env: {
      ZOVA_MCP_MODE: job.capabilityMode ?? "worker",
      ZOVA_MCP_SEAT: path,
      // From there it follows a brain that moved.
      ZOVA_DATA_DIR: host.dataDir,
    },
  };
}
