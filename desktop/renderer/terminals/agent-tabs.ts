/*
 * Turns dispatch jobs and their tabs into the titles, modes and notes that the terminal area
 * displays. A title comes from the job's task, goal or brief and is cut to a fixed length. A
 * pane's mode is settled first, as live, replay or unavailable, and is then handed to the note
 * function, which adds what the takeover state allows. The last functions deal with agents that
 * the operator registered, which have no job behind them. Nothing is kept between calls, so a
 * changed job or tab list needs a new call.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { vendorShortLabel } from "@zova/contracts/vendors/vendor-sets";
import { isActiveJob } from "../jobs/job-status.ts";
import type { SubagentTab } from "../workspace/subagent-tabs.ts";

/**
 * Counted in UTF-16 units, with the ellipsis included.
 */
const TITLE_LENGTH = 60;

type TitledJob = Pick<DispatchJob, "taskId" | "brief">;

/** A job's tab is named after its task, else its goal, else its brief's first line. */
export function agentTabTitle(
  job: TitledJob | null | undefined,
  taskTitles: ReadonlyMap<string, string>,
  fallback: string,
): string {
  // Null without a job and undefined without a title; both are passed over below.
  const taskTitle = job && taskTitles.get(job.taskId)?.trim();
  // Best source first. A title that merely repeats the task's id tells the reader nothing, so task
  // `t2` titled "t2" goes on to the goal. `GOAL:` has to be in capitals and open a line, after
  // spaces or tabs at most.
  const candidates = [
    taskTitle === job?.taskId ? undefined : taskTitle,
    /^[ \t]*GOAL:(.*)$/m.exec(job?.brief ?? "")?.[1],
    job?.brief.split(/\r?\n/, 1)[0],
  ];
  // A blank candidate is skipped, so an empty `GOAL:` line falls through to the brief's first
  // line. Runs of whitespace then shrink to one space: "  ship  it " becomes "ship it".
  const title = (candidates.find((text) => text?.trim()) || fallback).replace(/\s+/g, " ").trim();
  // A title of 61 characters keeps 59 and gains the ellipsis, 60 in all. If the cut falls just
  // after a space, that space goes too and the result is shorter.
  return title.length > TITLE_LENGTH ? `${title.slice(0, TITLE_LENGTH - 1).trimEnd()}…` : title;
}

/** Where a job says nothing of itself, its vendor names the tab. */
export function titledSubagentTabs<Tab extends Pick<SubagentTab, "jobId" | "vendor">>(
  tabs: readonly Tab[],
  jobs: readonly (TitledJob & Pick<DispatchJob, "id">)[],
  taskTitles: ReadonlyMap<string, string>,
): (Tab & { title: string })[] {
  // Indexed once, so that no tab has to scan the jobs. If two jobs share an id, the later one
  // wins.
  const jobById = new Map(jobs.map((job) => [job.id, job]));
  // A tab whose job isn't in the list passes undefined on, and so gets the vendor's label. The
  // tabs are copied, not changed, and keep their order.
  return tabs.map((tab) => ({
    ...tab,
    title: agentTabTitle(jobById.get(tab.jobId), taskTitles, vendorShortLabel(tab.vendor)),
  }));
}

/** What a governed agent's pane shows: its live console, its recorded activity, or why there is neither. */
export type AgentTerminalMode =
  | { kind: "live"; sessionId: string; jobId: string; following: boolean; label: string }
  | { kind: "replay"; jobId: string; following: boolean; label: string }
  | { kind: "unavailable"; label: string; reason: string };

/**
 * Tries the sources in a fixed order: live session, then recorded chunks, then the reasons for an
 * empty pane. The job's status doesn't choose between live and replay, only the wording and
 * `following`; a finished job still gets its live console if a session id is given.
 */
export function resolveAgentTerminalMode(pane: {
  job: Pick<DispatchJob, "id" | "status"> | null;
  preferActivityFeed?: boolean;
  liveSessionId: string | null;
  recordedChunks: number;
  loading: boolean;
}): AgentTerminalMode {
  const { job } = pane;
  if (!job) {
    return unavailable(
      "No session",
      "No dispatch is bound to this agent, so there is no process and no stream to show.",
    );
  }
  const following = isActiveJob(job);
  // Preferring the feed blanks the id, so the pane falls to the recording even where a session
  // exists. An id of spaces alone counts as none.
  const sessionId = pane.preferActivityFeed ? "" : pane.liveSessionId?.trim();
  if (sessionId) {
    const label = following ? "Live — this job's console output, read-only" : "Live console — this job has finished";
    return { kind: "live", sessionId, jobId: job.id, following, label };
  }
  if (pane.recordedChunks > 0) {
    const label = following ? "Live activity — this agent is working" : "Run activity — this job has finished";
    return { kind: "replay", jobId: job.id, following, label };
  }
  // Has to come before the two empty cases: until loading is over, zero chunks doesn't mean that
  // nothing was recorded. Chunks that are already here were handled above, so loading doesn't hide
  // them.
  if (pane.loading) return unavailable("Loading", "Reading this job's recorded stream…");
  return following
    ? unavailable(
        "No output yet",
        "This job is running but has not written any output yet. This view follows it and will fill in.",
      )
    : unavailable("Nothing recorded", "This job recorded no output. Check the Timeline for its ledger events.");
}

function unavailable(label: string, reason: string): AgentTerminalMode {
  return { kind: "unavailable", label, reason };
}

/** Whether the job's own session can be opened in the vendor's terminal; "checking" until that is settled. */
export type TakeoverAvailability =
  "unsupported" | "unavailable" | "never-recorded" | "forkable" | "available" | "checking";

/** Tells the operator what they look at, and how they could get a keyboard. */
export function agentTerminalModeNote(
  mode: AgentTerminalMode,
  vendor = "the vendor CLI",
  takeover: TakeoverAvailability = "unsupported",
): string {
  if (mode.kind === "unavailable") return mode.reason;
  // Each of the two live notes mentions a takeover in one state only: `forkable` while the job
  // runs, `available` once it has finished. In the other states they say nothing of it, unlike the
  // replay note below.
  if (mode.kind === "live") return mode.following ? liveNote(vendor, takeover) : endedNote(vendor, takeover);
  const lead = mode.following
    ? `This is the governed run's live activity — ${vendor}'s messages and tool calls, relayed as the agent works. It is not an interactive terminal (this ${vendor} run has no console to attach to).`
    : `This is the governed run's activity — ${vendor}'s messages and tool calls, exactly as ZOVA recorded them while it worked. It is not an interactive terminal;`;
  return `${lead} ${takeoverNote(vendor, takeover, mode.following)}`;
}

function liveNote(vendor: string, takeover: TakeoverAvailability): string {
  const note = `This is the live console of this job's governed ${vendor} process — its non-interactive dispatch run, streamed byte-for-byte as it works. It is not the interactive ${vendor} terminal. Input is disabled — steer it from the mission composer so every instruction still passes the approval gate.`;
  return takeover === "forkable"
    ? `${note} If you want a keyboard, the button at the top of this pane forks this agent's own session into ${vendor}'s real terminal.`
    : note;
}

function endedNote(vendor: string, takeover: TakeoverAvailability): string {
  const note = `This job has finished. You are looking at its real console — the non-interactive ${vendor} run, exactly as ZOVA relayed it while it ran. Input is disabled — a finished agent has nothing to type into.`;
  return takeover === "available"
    ? `${note} Its real ${vendor} session reopens from the button at the top of this pane.`
    : note;
}

/**
 * Covers each member of `TakeoverAvailability` and has no default, so under strict null checks a
 * new member without a case here is a compile error, not an undefined note.
 */
function takeoverNote(vendor: string, takeover: TakeoverAvailability, following: boolean): string {
  switch (takeover) {
    case "unsupported":
      return `${vendor} has no interactive session this job can resume into — this feed is the only record of its work.`;
    case "unavailable":
      return `ZOVA could not open this job's real ${vendor} session (the reason is above) — this feed is the only record of its work.`;
    case "never-recorded":
      return `ZOVA holds no ${vendor} session id for this job — it ended before ${vendor} reported one — so there is no session to reopen; this feed is the only record of its work.`;
    case "forkable":
      return `You do not have to wait: the button at the top of this pane forks this agent's own ${vendor} session into the vendor's real terminal right now, with your keyboard live. The dispatched agent keeps working in its own session.`;
    case "available":
      return `The real ${vendor} session for this job reopens from the button at the top of this pane.`;
    case "checking":
      // The one state whose text depends on `following`: a running job may yet save its session,
      // while for a finished one there is only a lookup to wait for.
      return following
        ? `ZOVA is waiting for ${vendor} to save this job's session. As soon as it has, the button at the top of this pane FORKS that session into ${vendor}'s own terminal with your keyboard live — the dispatched agent keeps working in its own session, and nothing you type reaches it.`
        : `ZOVA is checking whether this job's ${vendor} session can be reopened; the button at the top of this pane appears if it can.`;
  }
}

/** An agent that the operator registered: it runs as a plain terminal, outside ZOVA's governance. */
export interface CustomAgent {
  id: string;
  shortLabel: string;
  command: string;
  args: readonly string[];
}

/**
 * The agent's id becomes the entry's `kind`. The command in `detail` is joined with spaces for
 * reading, without quotes around arguments that contain spaces.
 */
export function buildCustomAgentMenu(agents: readonly CustomAgent[]) {
  return agents.map(({ id, shortLabel, command, args }) => ({
    kind: id,
    label: shortLabel,
    enabled: true,
    ungoverned: true,
    detail: `Ungoverned — runs '${[command, ...args].join(" ")}' as a plain terminal tab. No ZOVA role, no dispatch, no brain/MCP access. Registered via \`zova custom-agents register\`.`,
  }));
}

export function customAgentTabLabel(agentId: string, ordinal: number, agents: readonly CustomAgent[]): string {
  // An id that isn't in the list is shown as it is, so a tab keeps a name even when its agent is
  // no longer registered.
  const label = agents.find(({ id }) => id === agentId)?.shortLabel ?? agentId;
  // Numbers start with the second tab: ordinal 1 gives "Review", ordinal 2 gives "Review 2".
  return ordinal > 1 ? `${label} ${ordinal}` : label;
}
