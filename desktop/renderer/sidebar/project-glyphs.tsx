/*
 * Draws each project as one button with the first letter of its label, for the sidebar's narrow
 * form. The button is painted with a single status folded from those of all the project's rows,
 * and a click passes one of these rows to the caller.
 */
import { cn } from "../controls/cn.ts";
import { Tooltip } from "../controls/tooltip.tsx";
import { foldJobStatus, paintJobStatus } from "../jobs/job-status.ts";
import type { ProjectGroup } from "./rail-groups.ts";
import { type RailRow, railRowStatus, type SeenStates } from "./rail-rows.ts";

export interface ProjectGlyphsProps {
  groups: readonly ProjectGroup[];
  seen: SeenStates;
  activeChatId: string | null;
  onOpen: (row: RailRow) => void;
}

/** The projects in a sidebar that is folded to its icons. */
export function ProjectGlyphs({ groups, seen, activeChatId, onOpen }: ProjectGlyphsProps) {
  return (
    <div className="sidebar-scroll project-glyphs">
      {groups.map(({ key, label, rows }) => {
        // A click opens this row if the project holds the active chat, otherwise its first row. A
        // group must therefore have at least one row, and the order of its rows decides where the
        // click leads.
        const active = rows.find(({ id }) => id === activeChatId);
        const status = foldJobStatus(rows.map((row) => railRowStatus(row, seen)));
        return (
          <Tooltip key={key} label={label} side="right">
            <button
              type="button"
              className={cn("project-glyph", paintJobStatus(status).className)}
              aria-label={label}
              aria-current={active ? "page" : undefined}
              onClick={() => onOpen(active ?? rows[0]!)}
            >
              {label.charAt(0).toUpperCase()}
              <span className="project-glyph-dot" aria-hidden="true" />
            </button>
          </Tooltip>
        );
      })}
    </div>
  );
}
