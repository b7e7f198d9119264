import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { describeTool } from "../chat/tool-names.ts";

/** What a card tells as done, told while it's being done. */
const DOING: Readonly<Record<string, string>> = {
  Applied: "Applying",
  Dispatched: "Dispatching",
  Edited: "Editing",
  Fetched: "Fetching",
  Found: "Finding",
  Loaded: "Loading",
  Ran: "Running",
  Read: "Reading",
  Searched: "Searching",
  Stopped: "Stopping",
  Updated: "Updating",
  Wrote: "Writing",
};

/** What an agent does now; a tool is called as on its card: "Running a shell command". */
export function jobActivity({ currentActivity }: Pick<DispatchJob, "currentActivity">): string {
  const activity = currentActivity ?? "";
  const [, tool, state] = /^(\S+) (started|completed)$/.exec(activity) ?? [];
  if (!tool) return activity.replace(/^mcp__\S+/, (name) => describeTool(name).title);
  // Where one who leads spends most of the time.
  if (tool === "mcp__zova__dispatch_status") return "Waiting for the crew";
  const { title } = describeTool(tool);
  return state === "started" ? title.replace(/^\w+/, (verb) => DOING[verb] ?? verb) : title;
}
