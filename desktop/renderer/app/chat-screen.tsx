/*
 * Gathers what the store holds about one chat, derives the state of its mission turn and passes
 * ChatView finished values and callbacks. The chat's jobs are filtered first, because the turn,
 * the budget and the subagent tabs are all worked out from them. The turn's active root is what
 * can be steered and described now, while its latest root tells whether the last turn failed and
 * which tabs are old. Callbacks bind the app and the chat id to the action functions.
 */
import type { Chat } from "@zova/contracts/chat/chat";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { goalOf } from "@zova/contracts/jobs/goal-of";
import { useMemo } from "react";
import { ChatView } from "../chat/chat-view.tsx";
import { deriveMissionTurnState } from "../chat/mission-turn-state.ts";
import { Button } from "../controls/button.tsx";
import { decisionsOfChat, type WaitingDecisions } from "../decisions/waiting-decisions.ts";
import { jobActivity } from "../jobs/job-activity.ts";
import { capVisibleSubagentTabs } from "../workspace/subagent-tabs.ts";
import { conversationOf } from "./app-state.ts";
import { renameChat } from "./chat-actions.ts";
import { DecisionLine } from "./decision-line.tsx";
import { openJob } from "./navigation.ts";
import { showFailure } from "./notices.ts";
import { continueOrchestration, sendMessage, settleLiveLines, steerTurn, stopTurn } from "./turn-actions.ts";
import { useApp, useAppState } from "./use-app.ts";
import { useMissionBudget } from "./use-mission-budget.ts";
import { useObjectiveLoop } from "./use-objective-loop.ts";
import { useOrchestrator } from "./use-orchestrator.ts";

/**
 * Shared on purpose: a fresh [] inside the selector would be a new value at each call and undo the
 * memos that depend on the job list.
 */
const NO_JOBS: readonly DispatchJob[] = [];

/** A chat's conversation with all that the window knows of it. */
export function ChatScreen({ chat }: { chat: Chat }) {
  const app = useApp();
  const conversation = useAppState((state) => conversationOf(state, chat.id));
  const liveRoot = useAppState((state) => state.liveTurnRoots.get(chat.id) ?? null);
  const isNew = useAppState((state) => state.newChat?.id === chat.id);
  // Before the first desktop state this is false, so the window reads as offline.
  const online = useAppState((state) => state.desktop?.online === true);
  const allJobs = useAppState((state) => state.desktop?.dispatchJobs ?? NO_JOBS);
  const jobTabs = useAppState((state) => state.jobTabs);
  const decisions = useWaitingDecisions(chat.id);

  const jobs = useMemo(() => allJobs.filter((job) => job.chatId === chat.id), [allJobs, chat.id]);
  const turn = useMemo(() => deriveMissionTurnState(jobs, conversation.sending), [jobs, conversation.sending]);
  const loop = useObjectiveLoop(chat.taskId);
  const budget = useMissionBudget(turn.activeRoot, jobs.length);
  // Tabs of other chats are dropped before the cap, so they can't use up its places. A tab is old
  // when its job hangs under another root than the latest: one from root r1 is old as soon as r2
  // is the latest.
  const subagents = useMemo(
    () =>
      capVisibleSubagentTabs(jobTabs.filter((tab) => jobs.some(({ id }) => id === tab.jobId))).map((tab) => {
        // The filter above has already found this job; the empty object only satisfies the type.
        const { brief = "", rootJobId, waitingApproval } = jobs.find(({ id }) => id === tab.jobId) ?? {};
        return { ...tab, waitingApproval, task: goalOf(brief), isOld: rootJobId !== turn.latestRoot?.id };
      }),
    [jobTabs, jobs, turn.latestRoot],
  );
  // Without an active root there is no turn to steer, so ChatView gets no onSteerNow at all and
  // null as the active root's id.
  const root = turn.activeRoot;
  const { idleJobId } = conversation;
  // Tied to the latest root and to nothing running, so the line goes away as soon as a new turn
  // starts.
  const failedTurn = !turn.running && turn.latestRoot && ["failed", "interrupted"].includes(turn.latestRoot.status);

  // The activity text is chosen in order: offline, the wait for the local service hides everything
  // else; online, the objective loop's own words win over those of the active root, and with
  // neither there is none.
  return (
    <>
      <DecisionLine {...decisions} />
      {failedTurn && (
        <p className="system-line" role="status">
          Last mission turn {turn.latestRoot?.status}. Review its activity, then send a new follow-up when you are
          ready.
        </p>
      )}
      {idleJobId && !turn.running && (
        <p className="system-line" role="status">
          <span>Worker finished while orchestrator was idle.</span>
          <Button size="sm" onClick={() => continueOrchestration(app, chat.id, idleJobId)}>
            Continue orchestration
          </Button>
        </p>
      )}
      <ChatView
        chat={chat}
        isNew={isNew}
        running={turn.running}
        live={conversation.live}
        liveTurnRootJobId={liveRoot}
        activeRootJobId={root?.id ?? null}
        turnActivity={online ? (loop.activity ?? (root && turnActivity(root))) : "Waiting for ZOVA's local service"}
        missionBudget={budget}
        {...loop.controls}
        approvals={decisions.approvals}
        subagents={subagents}
        onOpenSubagent={(jobId) => openJob(app, jobId)}
        onSend={(text) => sendMessage(app, chat.id, text)}
        onSteerNow={root ? (text) => steerTurn(app, chat.id, root.id, text) : undefined}
        onStopTurn={() => stopTurn(app, chat.id)}
        onLiveSettled={(chatId) => settleLiveLines(app, chatId)}
        onRenameChat={(title) => showFailure(app, renameChat(app, chat.id, title), "The session could not be renamed")}
        {...useOrchestrator(chat.id, conversation.model)}
      />
    </>
  );
}

/**
 * One constant object for the time before a desktop state exists, so that its identity stays the
 * same between renders.
 */
const NOTHING_WAITS: WaitingDecisions = { approvals: [], questions: [] };

function useWaitingDecisions(chatId: string): WaitingDecisions {
  const desktop = useAppState((state) => state.desktop);
  // decisionsOfChat runs again only for a new desktop state or another chat, not for every change
  // in the store.
  return useMemo(() => (desktop ? decisionsOfChat(desktop, chatId) : NOTHING_WAITS), [desktop, chatId]);
}

/**
 * A pending approval replaces the activity of an ordinary root, but is appended for an attached
 * coordinator: "Running from your terminal · Waiting for your approval".
 */
function turnActivity(root: DispatchJob): string {
  const waits = "Waiting for your approval";
  if (root.capabilityMode === "attached-coordinator") {
    return `Running from your terminal${root.waitingApproval ? ` · ${waits}` : ""}`;
  }
  // An empty activity falls through to the last text too, so the line is never blank.
  return root.waitingApproval ? waits : jobActivity(root) || "Waiting for the next provider event";
}
