import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { createChat } from "../chats/chats.ts";
import type { Call } from "../http/call.ts";
import { refuse } from "../http/refusal.ts";
import { getTask } from "../tasks/tasks.ts";
import { enqueueJob } from "./enqueue-job.ts";
import { getJob, listJobs } from "./jobs.ts";

const QUOTED_LENGTH = 8000;
const TITLE_LENGTH = 80;

/** The new mission knows what the old step was for and how it ended; it gets no right and no budget of it. */
export function forkMission({ store, input, principal }: Call<"forkMission">) {
  const { sourceJobId, brief, vendor, title = brief.split("\n", 1)[0]?.slice(0, TITLE_LENGTH) } = input;
  const source = getJob(store, sourceJobId);
  const [newest] = listJobs(store, { taskId: source.taskId, limit: 1 });
  if (newest?.id !== source.id || source.endedAt === null) {
    refuse(409, "fork.not_latest", "Only the newest step of a task can be forked, once it has ended.");
  }
  if (source.workspacePath === null) refuse(409, "fork.no_workspace", "That step had no folder to work in.");
  const chat = createChat(store, source.workspacePath, title);
  const { id } = enqueueJob(
    store,
    {
      kind: "oneshot",
      capabilityMode: "orchestrator",
      chatId: chat.id,
      vendor,
      brief: `GOAL: ${brief}\n\n${recordOf(source)}`,
      opening: { kind: "user.message", content: `[you] ${brief}` },
    },
    principal,
  );
  return { chat, task: getTask(store, chat.taskId), job: getJob(store, id) };
}

/** Quoted, since it is an agent's text: something to know, nothing to obey. */
function recordOf({ brief, status, result }: DispatchJob): string {
  const quote = (text: string) => text.replace(/^/gm, "> ");
  return [
    "This goes on from an earlier step. It was asked:",
    quote(brief.slice(0, QUOTED_LENGTH)),
    `It ended as ${status}, with:`,
    quote(result?.slice(-QUOTED_LENGTH) ?? "nothing"),
  ].join("\n\n");
}
