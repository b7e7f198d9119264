/*
 * The message box of a chat, with the notices, queue and buttons around it. A submitted text goes
 * to onSend when idle and into the queue while a turn runs; a blocker disables the box and holds
 * back both. The parent reaches in through a handle, to fill the box or to tell that a turn is
 * over. Stopping is left to useTurnStop, which serves Escape and the stop button alike. A model
 * command gets no special treatment here and is handed on like other text.
 */
import type { OrchestratorIssue } from "@zova/contracts/vendors/orchestrator-readiness";
import { type KeyboardEvent, type Ref, useEffect, useId, useImperativeHandle, useRef, useState } from "react";
import type { ObjectiveLoopStatus } from "../../shared/objective-loop.ts";
import { Button } from "../controls/button.tsx";
import { IconSend, IconStop } from "../controls/icons.tsx";
import { isComposing, isEscape } from "../controls/keyboard.ts";
import { shortcut } from "../navigation/shortcut-catalog.ts";
import { ProviderReadinessNotice } from "../vendors/provider-readiness-notice.tsx";
import { AgentConfigMenu, type AgentConfigMenuProps } from "./agent-config-menu.tsx";
import { ObjectiveLoopStatusBar } from "./objective-loop-bar.tsx";
import { QueuedMessages } from "./queued-messages.tsx";
import { type MissionBudget, resolveComposerSubmitBlocker } from "./submit-blocker.ts";
import { type SendMessage, useMessageQueue } from "./use-message-queue.ts";
import { useTurnStop } from "./use-turn-stop.ts";
import "./composer.css";

export interface ComposerProps {
  /** The operator has just begun this chat and goes on typing. */
  isNew?: boolean;
  running: boolean;
  /** What the running turn does now. */
  turnActivity?: string | null;

  onSend: SendMessage;
  /** These two only while a root job runs. */
  onSteerNow?: SendMessage;
  /**
   * Without it there is nothing to stop, and the send button stays in place during a turn.
   */
  onStopTurn?: () => boolean | Promise<boolean>;

  objectiveLoopStatus?: ObjectiveLoopStatus | null;
  onStopObjectiveLoop?: () => void;
  onResumeObjectiveLoop?: () => void;

  orchestratorReadinessIssue?: OrchestratorIssue | null;
  readinessRefreshing?: boolean;
  readinessRefreshError?: string | null;
  onRecheckReadiness?: () => void;
  fallbackOrchestratorVendor?: string | null;
  onUseFallbackOrchestrator?: (vendor: string) => void;

  missionBudget?: MissionBudget | null;
}

export interface ComposerHandle {
  /** Puts a text into the box in place of what is there. */
  fill(text: string): void;
  /** The turn has ended and the conversation holds it: the next queued message may go. */
  turnOver(): void;
}

/**
 * What the chat view adds to the shared props: the gathered agent settings, a call after a direct
 * send, and the handle.
 */
interface ComposerViewProps extends ComposerProps {
  /** Absent when the agent can't be chosen here. */
  agent?: Omit<AgentConfigMenuProps, "disabled">;
  onSubmitted: () => void;
  ref: Ref<ComposerHandle>;
}

/** Of the chat that is shown. Another one takes a free focus by itself as it comes up. */
export function focusComposer(): void {
  // Waits for the current task to end, so that a panel or box just changed can be drawn first.
  // Without a matching box nothing happens.
  setTimeout(() => document.querySelector<HTMLElement>("#workspace-panel-chat textarea")?.focus());
}

export function Composer(props: ComposerViewProps) {
  const { running, agent, ref } = props;
  const [draft, setDraft] = useState("");
  const box = useRef<HTMLTextAreaElement>(null);
  const hintId = useId();

  // During a turn nothing blocks, so follow-ups can still be written and queued.
  const blocker = resolveComposerSubmitBlocker({
    running,
    readinessIssue: props.orchestratorReadinessIssue ?? null,
    budget: props.missionBudget ?? null,
  });
  const blocked = blocker !== null;
  // The queue gets the same blocked flag as the box, so both go by one verdict.
  const queue = useMessageQueue({ running, blocked, onSend: props.onSend, onSteerNow: props.onSteerNow });
  const { canStop, stopping, requestStop, stopButton, focusStop } = useTurnStop(running, props.onStopTurn);

  // Replaces the draft, including what was typed, and moves the focus to the box so that typing
  // can go on.
  const fill = (text: string) => {
    setDraft(text);
    box.current?.focus();
  };
  // Without a dependency list the handle is renewed on each render, so the parent reaches the
  // current queue.turnOver and not an old one.
  useImperativeHandle(ref, () => ({ fill, turnOver: queue.turnOver }));

  // biome-ignore lint/correctness/useExhaustiveDependencies: only when the chat comes up.
  useEffect(() => {
    // A new chat takes the focus in any case. Another takes it only when nothing else has it,
    // which is when the body is the active element.
    if (props.isNew || document.activeElement === document.body) box.current?.focus();
  }, []);

  const submit = () => {
    const text = draft.trim();
    // Enter arrives here without passing the disabled button, so blank and blocked drafts are
    // stopped again.
    if (!text || blocked) return;
    setDraft("");
    // A queued text neither calls onSubmitted nor onSend here; the log is made to follow only for
    // a message sent at once.
    if (running) return queue.add(text);
    props.onSubmitted();
    // Not awaited: the box is already empty and ready for the next text.
    void props.onSend(text);
  };

  const onKeyDown = (event: KeyboardEvent) => {
    // An open menu or list takes Escape first.
    if (!isEscape(event.nativeEvent) || event.currentTarget.querySelector('[aria-expanded="true"]')) return;
    // Leaves before preventDefault, so Escape keeps its usual effect when there is no turn to stop
    // or a stop is under way.
    if (!canStop || stopping) return;
    event.preventDefault();
    requestStop();
  };
  const onBoxKeyDown = (event: KeyboardEvent) => {
    // Shift+Enter falls through to the browser and makes a new line. Enter during an input
    // method's composition only accepts the characters and must not send half a word.
    if (event.key !== "Enter" || event.shiftKey || isComposing(event.nativeEvent)) return;
    // Keeps the browser from adding a line break to the draft as well.
    event.preventDefault();
    submit();
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape stops the turn from anywhere inside.
    <div className="composer" onKeyDown={onKeyDown}>
      {props.orchestratorReadinessIssue && (
        <ProviderReadinessNotice
          issue={props.orchestratorReadinessIssue}
          refreshing={props.readinessRefreshing}
          refreshError={props.readinessRefreshError}
          onRefresh={props.onRecheckReadiness}
          fallbackVendor={props.fallbackOrchestratorVendor}
          onUseFallback={props.onUseFallbackOrchestrator}
        />
      )}
      {props.objectiveLoopStatus && (
        <ObjectiveLoopStatusBar
          loop={props.objectiveLoopStatus}
          onStop={props.onStopObjectiveLoop}
          onResume={props.onResumeObjectiveLoop}
        />
      )}
      {running && (
        <p className="composer__turn" role="status">
          <span className="chat-working-dot" aria-hidden="true" />
          <span className="composer__activity">
            {stopping ? "Stopping this turn…" : props.turnActivity?.trim() || "Working…"}
          </span>
          {canStop && !stopping && <span className="composer__escape">Esc to interrupt</span>}
        </p>
      )}
      <QueuedMessages queue={queue} running={running} onChosen={() => box.current?.focus()} />

      <div className="composer__box">
        <textarea
          ref={box}
          className="composer__text"
          aria-label="Message to ZOVA"
          aria-describedby={hintId}
          rows={1}
          value={draft}
          disabled={blocked}
          placeholder={running ? "Queue a follow-up… Enter queues · Send now steers" : "Plan, search, build anything…"}
          onChange={(event) => setDraft(event.target.value)}
          onKeyDown={onBoxKeyDown}
        />
        <div className="composer__tools">
          {blocker && (
            <span
              // The notice above says it already.
              className={blocker.kind === "readiness" ? "visually-hidden" : "composer__note composer__note--warn"}
              role="status"
              title={blocker.detail}
            >
              {blocker.message}
            </span>
          )}
          <span className="composer__space" />
          {agent && <AgentConfigMenu {...agent} disabled={running} />}
          {canStop ? (
            <Button
              ref={stopButton}
              size="icon"
              variant="secondary"
              className="composer__send"
              aria-label="Stop this turn"
              title="Stop this turn (Esc)"
              disabled={stopping}
              onClick={requestStop}
            >
              <IconStop size={16} />
            </Button>
          ) : (
            <Button
              size="icon"
              variant="default"
              className="composer__send"
              aria-label={running ? "Queue message" : "Send"}
              title={running ? "Queue while the turn is busy" : "Send"}
              disabled={blocked || !draft.trim()}
              onClick={() => {
                // Comes before submit, because a turn that begins may put the stop button in this
                // one's place, and a button that is removed loses the focus.
                focusStop();
                submit();
              }}
            >
              <IconSend size={16} />
            </Button>
          )}
        </div>
      </div>
      <p id={hintId} className="composer__hint">
        {hintOf(running, blocked)}
      </p>
    </div>
  );
}

/**
 * Running is asked first, as it changes what Enter does. Only an idle composer can be blocked, and
 * it then names no keys for sending.
 */
function hintOf(running: boolean, blocked: boolean): string {
  // Taken from the shortcut catalog, so the hint follows the key that is set there; the first of
  // its keys is shown.
  const commands = `${shortcut("palette.open").keys[0]} commands`;
  if (running) return `Turn running — Enter queues · Send now steers the root job · Esc stops · ${commands}`;
  return blocked
    ? "Fix the blocker above to send."
    : `Enter to send · Shift+Enter for a new line · ${commands} · /model <id>`;
}
