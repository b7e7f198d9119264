/*
 * Shows archived chats in a group that starts folded, with a count on its toggle. The rows are
 * plain text without click handlers, in the order in which the caller passes them.
 */
import type { Chat } from "@zova/contracts/chat/chat";
import { useState } from "react";
import { ChevronGlyph } from "../controls/icons.tsx";
import { countOf } from "../count-of.ts";
import { workspaceLabel } from "./rail-groups.ts";

/** Archived sessions are only listed: their work has ended for good. */
export function ArchivedGroup({ chats = [] }: { chats?: readonly Chat[] }) {
  // Held in memory only, so the group is closed again after each remount.
  const [open, setOpen] = useState(false);
  // Has to stay below `useState`: React needs the same hooks on each render, also when the list
  // goes from empty to filled.
  if (chats.length === 0) return null;
  const sessions = countOf(chats.length, "session");
  return (
    <section className="project-group">
      <button
        type="button"
        className="project-toggle"
        aria-expanded={open}
        aria-label={`Archived — ${sessions}`}
        onClick={() => setOpen(!open)}
      >
        <ChevronGlyph size={12} />
        <span className="project-name">Archived</span>
        <span className="project-count">{chats.length}</span>
      </button>
      {open && (
        <ul className="archived-list">
          {chats.map(({ id, title, workspacePath, updatedAt }) => (
            <li key={id} title={workspacePath}>
              <span>{title}</span>
              <small>
                {workspaceLabel(workspacePath)} · {new Date(updatedAt).toLocaleDateString()}
              </small>
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}
