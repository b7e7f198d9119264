import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import type { Chat } from "@zova/contracts/chat/chat";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { orchestratorReadinessIssue, readyOrchestratorFallback } from "@zova/contracts/vendors/orchestrator-readiness";
import type { LoopRun } from "@zova/contracts/workflow/loop-run";
import { useEffect, useMemo } from "react";
import { buildObjectiveLoopStatusForTask, objectiveLoopComposerActivity } from "../../shared/objective-loop.ts";
import { ChatView } from "../chat/chat-view.tsx";
import { deriveMissionTurnState } from "../chat/mission-turn-state.ts";
import { Button } from "../controls/button.tsx";
import { approvalsOfChat } from "../decisions/waiting-decisions.ts";
import { capVisibleSubagentTabs } from "../workspace/subagent-tabs.ts";
import { conversationOf } from "./app-state.ts";
import { renameChat } from "./chat-actions.ts";
import { applied } from "./create-app.ts";
import {
  crewOf,
  loadModels,
  recheckReadiness,
  resolveModel,
  seatOrchestrator,
  setOrchestratorEffort,
} from "./crew-actions.ts";
import { navigate, openJob } from "./navigation.ts";
import { showFailure } from "./notices.ts";
import {
  chooseModel,
  continueOrchestration,
  sendMessage,
  settleLiveLines,
  steerTurn,
  stopTurn,
} from "./turn-actions.ts";
import { useApp, useAppState } from "./use-app.ts";
import { useMissionBudget } from "./use-mission-budget.ts";

const NO_JOBS: readonly DispatchJob[] = [];
const NO_LOOPS: readonly LoopRun[] = [];

/** A chat's conversation with all that the window knows of it. */
export function ChatScreen({ chat }: { chat: Chat }) {
  const app = useApp();
  const conversation = useAppState((state) => conversationOf(state, chat.id));
  const liveRoot = useAppState((state) => state.liveTurnRoots.get(chat.id) ?? null);
  const online = useAppState((state) => state.desktop?.online === true);
  const allJobs = useAppState((state) => state.desktop?.dispatchJobs ?? NO_JOBS);
  const jobTabs = useAppState((state) => state.jobTabs);
  const approvals = useWaitingApprovals(chat.id);

  const jobs = useMemo(() => allJobs.filter((job) => job.chatId === chat.id), [allJobs, chat.id]);
  const turn = useMemo(() => deriveMissionTurnState(jobs, conversation.sending), [jobs, conversation.sending]);
  const loop = useObjectiveLoop(chat.taskId);
  const budget = useMissionBudget(turn.activeRoot, jobs.length);
  const subagents = useMemo(
    () => capVisibleSubagentTabs(jobTabs.filter((tab) => jobs.some(({ id }) => id === tab.jobId))),
    [jobTabs, jobs],
  );
  const root = turn.activeRoot;
  const { idleJobId } = conversation;
  const failedTurn = !turn.running && turn.latestRoot && ["failed", "interrupted"].includes(turn.latestRoot.status);

  return (
    <>
      {failedTurn && (
        <p className="system-line" role="status">
          Last mission turn {turn.latestRoot?.status}. Review its activity, then send a new follow-up when you are
          ready.
        </p>
      )}
      {idleJobId && !turn.running && (
        <p className="system-line" role="status">
          Worker finished while orchestrator was idle.
          <Button size="sm" onClick={() => continueOrchestration(app, chat.id, idleJobId)}>
            Continue orchestration
          </Button>
        </p>
      )}
      <ChatView
        chat={chat}
        running={turn.running}
        live={conversation.live}
        liveTurnRootJobId={liveRoot}
        activeRootJobId={root?.id ?? null}
        turnActivity={online ? (loop.activity ?? (root && turnActivity(root))) : "Waiting for ZOVA's local service"}
        missionBudget={budget}
        {...loop.controls}
        approvals={approvals}
        subagents={subagents}
        onOpenSubagent={(jobId) => openJob(app, jobId)}
        onSend={(text) => sendMessage(app, chat.id, text)}
        onSteerNow={root ? (text) => steerTurn(app, root.id, text) : undefined}
        onStopTurn={root ? () => stopTurn(app, chat.id, root.id) : undefined}
        onLiveSettled={(chatId) => settleLiveLines(app, chatId)}
        onRenameChat={(title) => showFailure(app, renameChat(app, chat.id, title), "The session could not be renamed")}
        {...useOrchestrator(chat.id, conversation.model)}
      />
    </>
  );
}

/** The loop that works on a chat's task until its checks pass, with what can be done about it. */
function useObjectiveLoop(taskId: string) {
  const app = useApp();
  const loops = useAppState((state) => state.desktop?.loopRuns ?? NO_LOOPS);
  const jobs = useAppState((state) => state.desktop?.dispatchJobs ?? NO_JOBS);
  const loop = useMemo(() => buildObjectiveLoopStatusForTask(taskId, loops, jobs), [taskId, loops, jobs]);
  const { zova } = app;
  const jobId = loop?.resumeFromJobId;
  const stop = () => zova.pauseAutonomyCommitment({ kind: "loop", id: loop!.loopId });
  return {
    activity: objectiveLoopComposerActivity(loop),
    controls: {
      objectiveLoopStatus: loop,
      onStopObjectiveLoop: loop?.canStop
        ? () => void showFailure(app, applied(app, stop()), "The loop could not be stopped")
        : undefined,
      onResumeObjectiveLoop:
        loop?.canResume && jobId
          ? () => void showFailure(app, applied(app, zova.resumeObjectiveLoop({ jobId })), "The loop could not go on")
          : undefined,
    },
  };
}

function useWaitingApprovals(chatId: string): readonly ApprovalRecord[] {
  const desktop = useAppState((state) => state.desktop);
  return useMemo(() => (desktop ? approvalsOfChat(desktop, chatId) : []), [desktop, chatId]);
}

/** Who runs the turns: for all chats, but for this one's own model. */
function useOrchestrator(chatId: string, model: string | null) {
  const app = useApp();
  const crew = useAppState(crewOf);
  const vendor = crew.orchestratorVendor;
  const catalog = useAppState((state) => state.modelCatalogs[vendor]);
  const resolution = useAppState((state) => state.modelResolutions[vendor]);
  const readiness = useAppState((state) => state.desktop?.readiness ?? null);
  const readinessMeta = useAppState((state) => state.desktop?.readinessMeta);
  const readinessRefreshing = useAppState((state) => state.readinessRefreshing);
  const readinessRefreshError = useAppState((state) => state.readinessRefreshError);
  useEffect(() => void loadModels(app, vendor), [app, vendor]);

  const seat = (next: string) =>
    void showFailure(app, seatOrchestrator(app, next), "The Mission provider could not be changed");
  return {
    orchestratorVendor: vendor,
    orchestratorEffort: crew.orchestratorEffort,
    model,
    defaultModel: crew.orchestratorModel || null,
    modelCatalog: catalog === "loading" ? null : catalog,
    modelCatalogLoading: catalog === "loading",
    modelResolution: resolution === "loading" ? null : resolution,
    modelResolving: resolution === "loading",
    readiness,
    readinessMeta,
    readinessRefreshing,
    readinessRefreshError,
    orchestratorReadinessIssue: useMemo(() => orchestratorReadinessIssue(readiness, vendor), [readiness, vendor]),
    fallbackOrchestratorVendor: readyOrchestratorFallback(readiness, vendor),
    onUseFallbackOrchestrator: seat,
    onSetOrchestratorVendor: seat,
    onSetModel: (next: string | null) => chooseModel(app, chatId, next),
    onSetOrchestratorEffort: (effort: typeof crew.orchestratorEffort) =>
      void showFailure(app, setOrchestratorEffort(app, effort), "The effort could not be changed"),
    onRequestModelCatalog: () => {
      void loadModels(app, vendor);
      void resolveModel(app, vendor, true);
    },
    onRequestModelResolution: () => void resolveModel(app, vendor),
    onRecheckReadiness: () => void recheckReadiness(app),
    onConfigureAgents: () => navigate(app, "crew"),
  };
}

function turnActivity(root: DispatchJob): string {
  const waits = "Waiting for your approval";
  if (root.capabilityMode === "attached-coordinator") {
    return `Running from your terminal${root.waitingApproval ? ` · ${waits}` : ""}`;
  }
  return root.waitingApproval ? waits : root.currentActivity || "Waiting for the next provider event";
}
