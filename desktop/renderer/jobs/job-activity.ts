import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { describeTool } from "../chat/tool-names.ts";

/** What an agent does now; a server's tool is called as on its card. */
export function jobActivity({ currentActivity }: Pick<DispatchJob, "currentActivity">): string {
  return (currentActivity ?? "").replace(/^mcp__\S+/, (tool) => describeTool(tool).title);
}
