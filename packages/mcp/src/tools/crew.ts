/*
 * Tells an agent about its own job, the roles of its chat and the fleet, and lets it change who
 * fills a role. A caller carries only its job id, so the tools for roles first look up the chat
 * through that job.
 */
import { CrewRole } from "@zova/contracts/roles/crew-role";
import { VendorId } from "@zova/contracts/vendors/vendor-id";
import { z } from "zod";
import { type Caller, tool } from "../tool.ts";

/** Who works here, and as what. */
export const crewTools = {
  whoami: tool({
    description: "Your own job: its task, your role, the folder that you work in.",
    input: z.strictObject({}),
    async run({ brain, jobId }) {
      const job = await brain.getDispatchJob(jobId);
      const { chatId, taskId, vendor, model, capabilityMode, executionPath, workspacePath } = job;
      // A job without a folder of its own for execution is shown with the workspace.
      const folder = executionPath ?? workspacePath;
      return { jobId, chatId, taskId, vendor, model, role: job.role ?? capabilityMode, folder };
    },
  }),
  crew_roles: tool({
    description: "Which agent fills which role in this chat, and the agents that there are to choose from.",
    input: z.strictObject({}),
    async run(caller) {
      const { plan, lanes } = await caller.brain.getCrewRoles(await ownChat(caller));
      return { roles: plan.bindings, unfilled: plan.unfilled, agents: lanes };
    },
  }),
  assign_roles: tool({
    description:
      "Chooses which agent fills which role in this chat, when the operator asks for it or one does badly. What the operator chose stays.",
    input: z.strictObject({
      roles: z.array(z.strictObject({ role: CrewRole, vendor: VendorId })).min(1),
    }),
    async run(caller, { roles }) {
      const chatId = await ownChat(caller);
      const { plan } = await caller.brain.getCrewRoles(chatId);
      // Roles that are already bound go along with the newly named ones, so the request covers the
      // plan as a whole. With implementer and reviewer bound and reviewer named again, the Set
      // below leaves each once; only the named choice goes in as pinned.
      const wanted = [...plan.bindings.map(({ role }) => role), ...roles.map(({ role }) => role)];
      const answer = await caller.brain.assignCrewRoles({ chatId, roles: [...new Set(wanted)], pinned: roles });
      return answer.plan.bindings;
    },
  }),
  fleet_status: tool({
    description: "How many agents of each vendor can work at once, and whether their tools are ready.",
    input: z.strictObject({}),
    async run({ brain }) {
      const [{ counts }, vendors] = await Promise.all([brain.getFleet(), brain.getVendorReadiness()]);
      // A vendor without a count in the fleet shows 0 seats. The detail is added only when the
      // vendor isn't authenticated, and the quota only when there is one.
      return vendors.map(({ vendor, installed, authenticated, detail, quota }) => ({
        vendor,
        seats: counts[vendor as VendorId] ?? 0,
        ready: installed && authenticated,
        ...(!authenticated && { detail }),
        ...(quota && { quota }),
      }));
    },
  }),
};

/**
 * A job that belongs to no chat gives an empty text instead of null.
 */
async function ownChat({ brain, jobId }: Caller): Promise<string> {
  return (await brain.getDispatchJob(jobId)).chatId ?? "";
}
