/*
 * Draws the top of a chat: its workspace path, its title and the facts and subagents of the
 * session. The title turns into an input while `renaming` is set, a state that the caller holds
 * and this code asks to change through `onRenaming`. Leaving the input ends the renaming, and a
 * changed title then goes to `onRename`.
 */
import { TITLE_MAX } from "@zova/contracts/chat/chat";
import { type KeyboardEvent, useEffect, useRef } from "react";
import { isComposing } from "../controls/keyboard.ts";
import { focusComposer } from "./composer.tsx";
import { buildSessionEntryFacts, type SessionEntryFact } from "./session-facts.ts";
import type { MissionBudget } from "./submit-blocker.ts";
import { type Subagent, SubagentButtons } from "./transcript-rows.tsx";

export interface ChatHeaderProps {
  title: string;
  workspacePath: string;
  approvals: readonly unknown[];
  missionBudget: MissionBudget | null;
  subagents: readonly Subagent[];
  /**
   * Without it the subagents aren't shown, however many there are.
   */
  onOpenSubagent?: (jobId: string) => void;
  onRename?: (title: string) => void;
  /**
   * Held by the caller, so a rename can also be started from outside the header.
   */
  renaming: boolean;
  onRenaming: (renaming: boolean) => void;
}

export function ChatHeader(props: ChatHeaderProps) {
  const { workspacePath, approvals, missionBudget, subagents, onOpenSubagent } = props;
  return (
    <header className="chat-header">
      <div className="chat-header__name">
        <p className="chat-header__kicker">
          <span>Mission chat</span>
          <span className="chat-header__path" title={workspacePath}>
            <bdi>{workspacePath}</bdi>
          </span>
        </p>
        <ChatHeaderTitle {...props} />
      </div>
      <div className="chat-header__facts">
        <SessionEntryFactsStrip facts={buildSessionEntryFacts({ approvals, missionBudget })} />
        {onOpenSubagent && subagents.length > 0 && (
          // biome-ignore lint/a11y/useSemanticElements: no form stands behind it.
          <div className="chat-header__subagents" role="group" aria-label="Active subagents">
            <SubagentButtons subagents={subagents} onOpen={onOpenSubagent} />
          </div>
        )}
      </div>
    </header>
  );
}

type ChatHeaderTitleProps = Pick<ChatHeaderProps, "title" | "onRename" | "renaming" | "onRenaming">;

/** A double-click renames the chat, and so does F2 anywhere in it. */
function ChatHeaderTitle({ title, onRename, renaming, onRenaming }: ChatHeaderTitleProps) {
  // Comes before the check of `renaming`, so a chat without a rename handler keeps its plain
  // heading even if that is set.
  if (!onRename) return <h2 className="chat-header__title">{title}</h2>;
  if (renaming) {
    // Blank and unchanged titles are dropped after trimming: " Plan " for a chat called "Plan"
    // closes the input and reports nothing.
    const finish = (text: string) => {
      onRenaming(false);
      const renamed = text.trim();
      if (renamed && renamed !== title) onRename(renamed);
    };
    return <TitleInput title={title} onFinish={finish} />;
  }
  return (
    <h2 className="chat-header__title" title="Double-click to rename, or F2" onDoubleClick={() => onRenaming(true)}>
      {title}
    </h2>
  );
}

function TitleInput({ title, onFinish }: { title: string; onFinish: (text: string) => void }) {
  const input = useRef<HTMLInputElement>(null);
  // Runs once, when the input appears, and selects the old title so that typing replaces it.
  useEffect(() => {
    input.current?.focus();
    input.current?.select();
  }, []);
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    // Enter and Escape belong to the input method while it composes a character, so they mustn't
    // end the rename then.
    if (isComposing(event.nativeEvent) || (event.key !== "Enter" && event.key !== "Escape")) return;
    event.preventDefault();
    // Has to come before the blur, which hands over whatever the input holds. With the old title
    // back in place, `finish` sees no change and drops it.
    if (event.key === "Escape") event.currentTarget.value = title;
    // Blur is the one way out of the input, so Enter and a click elsewhere both save through
    // `onBlur`.
    event.currentTarget.blur();
    focusComposer();
  };
  return (
    <input
      ref={input}
      className="ui-input chat-header__input"
      aria-label="Rename chat"
      defaultValue={title}
      maxLength={TITLE_MAX}
      onBlur={(event) => onFinish(event.currentTarget.value)}
      onKeyDown={onKeyDown}
    />
  );
}

export function SessionEntryFactsStrip({ facts }: { facts: readonly SessionEntryFact[] }) {
  // Avoids an empty list that a screen reader would still announce by its label.
  if (facts.length === 0) return null;
  return (
    <ul className="chat-facts" aria-label="Session status">
      {facts.map(({ id, label, tone }) => (
        <li key={id} data-tone={tone}>
          {label}
        </li>
      ))}
    </ul>
  );
}
