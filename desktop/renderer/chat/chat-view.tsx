/*
 * Shows one chat as header, log and composer, and links them. The history hook supplies the
 * settled messages and reports the end of a turn, which may release the live lines and lets the
 * composer's queue go on. Refs carry orders between siblings: the log is told to follow after a
 * submit, and the composer is filled from the empty state. The remaining props are mostly passed
 * through, with those for the agent menu gathered into one object.
 */
import type { Chat } from "@zova/contracts/chat/chat";
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import { type KeyboardEvent, useMemo, useRef, useState } from "react";
import type { OrchestratorEffort } from "../../shared/crew-config.ts";
import type { ReadinessMeta } from "../../shared/desktop-state.ts";
import type { ModelResolution, VendorModelCatalog } from "../../shared/requests.ts";
import type { CrewLaneCost } from "./agent-config-menu.tsx";
import { ChatEmptyState } from "./chat-empty-state.tsx";
import { ChatHeader } from "./chat-header.tsx";
import { ChatLog, type ChatLogHandle } from "./chat-log.tsx";
import { Composer, type ComposerHandle, type ComposerProps } from "./composer.tsx";
import { type LiveLines, recoverLiveLines } from "./live-lines.ts";
import type { Subagent } from "./transcript-rows.tsx";
import { useChatHistory } from "./use-chat-history.ts";
import "./chat-view.css";

export interface ChatViewProps extends ComposerProps {
  chat: Pick<Chat, "id" | "title" | "workspacePath">;
  /**
   * Empty during a running turn means that its lines have to be recovered from the history.
   */
  live: LiveLines;
  /** The root job whose records the live lines show. */
  liveTurnRootJobId: string | null;
  activeRootJobId: string | null;
  /** The stream holds the turn: its live lines can go. */
  onLiveSettled: (chatId: string) => void;
  approvals?: readonly unknown[];
  subagents?: readonly Subagent[];
  onOpenSubagent?: (jobId: string) => void;
  onRenameChat?: (title: string) => void;

  orchestratorVendor: string;
  orchestratorEffort: OrchestratorEffort;
  /** This chat's own model. */
  model: string | null;
  /** The crew's. */
  defaultModel: string | null;
  modelCatalog?: VendorModelCatalog | null;
  modelCatalogLoading?: boolean;
  modelResolution?: ModelResolution | null;
  modelResolving?: boolean;
  readiness?: readonly VendorReadiness[] | null;
  readinessMeta?: ReadinessMeta;
  crewLanes?: readonly CrewLaneCost[];
  crewCostNotice?: string | null;
  /** The agent menu shows when all three are given. */
  onSetOrchestratorVendor?: (vendor: string) => void;
  onSetModel?: (model: string | null) => void;
  onSetOrchestratorEffort?: (effort: OrchestratorEffort) => void;
  onRequestModelCatalog?: () => void;
  onRequestModelResolution?: () => void;
  onRefreshCrewLanes?: () => void;
  onConfigureAgents?: () => void;
}

/**
 * One shared list as the default: a new array on each render would make the memo below compute
 * again every time.
 */
const NOBODY: readonly Subagent[] = [];

/** The conversation with the orchestrator. Mount it with the chat's id as its key. */
export function ChatView(props: ChatViewProps) {
  const { chat, live, running, approvals = [], subagents = NOBODY, missionBudget = null, onOpenSubagent } = props;
  const log = useRef<ChatLogHandle>(null);
  const composer = useRef<ComposerHandle>(null);
  const { history, lagLabel } = useChatHistory(chat.id, {
    running,
    rootJobId: props.activeRootJobId ?? props.liveTurnRootJobId,
    hasLiveLines: live.length > 0,
    onTurnOver(drained) {
      // The live lines are released only if the history was drained. The composer hears of the end
      // in either case, or its queue would stay put.
      if (drained) props.onLiveSettled(chat.id);
      composer.current?.turnOver();
    },
  });
  // Only the log gets this shorter list; the header receives old subagents as well.
  const sentLast = useMemo(() => subagents.filter(({ isOld }) => !isOld), [subagents]);
  // The turn runs, but this view holds no live lines for it. The settled messages are then split,
  // and a part of them is shown as live.
  const isRecovered = running && live.length === 0;
  const shown = useMemo(
    () => (isRecovered ? recoverLiveLines(history.messages) : { settled: history.messages, live }),
    [isRecovered, history, live],
  );

  // Kept here and not in the header, since F2 and the header both change it.
  const [renaming, setRenaming] = useState(false);
  // Key events bubble up to the section, so F2 also works while the message box has the focus.
  const onKeyDown = ({ key }: KeyboardEvent) => {
    if (key === "F2") setRenaming(true);
  };

  return (
    <section className="chat-view" aria-label={chat.title} onKeyDown={onKeyDown}>
      <ChatHeader
        title={chat.title}
        workspacePath={chat.workspacePath}
        approvals={approvals}
        missionBudget={missionBudget}
        subagents={subagents}
        onOpenSubagent={onOpenSubagent}
        onRename={props.onRenameChat}
        renaming={renaming}
        onRenaming={setRenaming}
      />
      <ChatLog
        ref={log}
        history={shown.settled}
        live={shown.live}
        running={running}
        lagLabel={lagLabel}
        subagents={sentLast}
        onOpenSubagent={onOpenSubagent}
        empty={approvals.length === 0 && <ChatEmptyState onPick={(prompt) => composer.current?.fill(prompt)} />}
      />
      <Composer {...props} ref={composer} agent={agentOf(props)} onSubmitted={() => log.current?.follow()} />
    </section>
  );
}

function agentOf(props: ChatViewProps) {
  const { onSetOrchestratorVendor, onSetModel, onSetOrchestratorEffort } = props;
  // All three setters or no menu: the composer leaves it out when it gets undefined.
  if (!onSetOrchestratorVendor || !onSetModel || !onSetOrchestratorEffort) return undefined;
  // Most absent values become null, false or an empty list here; the others are passed on as
  // undefined.
  return {
    vendor: props.orchestratorVendor,
    model: props.model,
    defaultModel: props.defaultModel,
    effort: props.orchestratorEffort,
    catalog: props.modelCatalog ?? null,
    catalogLoading: props.modelCatalogLoading ?? false,
    modelResolution: props.modelResolution ?? null,
    modelResolving: props.modelResolving ?? false,
    readiness: props.readiness ?? null,
    readinessMeta: props.readinessMeta,
    crewLanes: props.crewLanes ?? [],
    crewCostNotice: props.crewCostNotice,
    onChangeVendor: onSetOrchestratorVendor,
    onChangeModel: onSetModel,
    onChangeEffort: onSetOrchestratorEffort,
    onOpen: props.onRequestModelCatalog,
    onRequestModelResolution: props.onRequestModelResolution,
    onRefreshReadiness: props.onRecheckReadiness,
    onRefreshCrewLanes: props.onRefreshCrewLanes,
    onConfigureAgents: props.onConfigureAgents,
  };
}
