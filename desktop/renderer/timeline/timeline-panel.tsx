/*
 * Shows lane events as the Timeline page, or a placeholder when there are none. The events pass
 * through buildAuditTrail, and TimelineRow draws each resulting row. The rows keep the order of
 * the events passed in, so that order decides what stands on top.
 */
import type { LaneEvent } from "@zova/contracts/events/lane-event";
import { useMemo } from "react";
import { Page, PageSection } from "../controls/page.tsx";
import { clockTime } from "../time/age.tsx";
import { buildAuditTrail, type TrailRow } from "./audit-trail.ts";
import "./timeline.css";

/** What happened in a chat, its agents' own words included. */
export function TimelinePanel({ events }: { events: readonly LaneEvent[] }) {
  // Rebuilds the rows only for a new events array; one changed in place would leave the old rows
  // on screen.
  const rows = useMemo(() => buildAuditTrail(events), [events]);
  return (
    <Page title="Timeline" description="What happened in this mission, newest first.">
      <PageSection title={`Activity${rows.length > 0 ? ` · ${rows.length}` : ""}`}>
        {rows.length === 0 ? (
          <div>
            <h3>No activity yet</h3>
            <p className="page-note">Activity appears after the first task on this mission.</p>
          </div>
        ) : (
          <>
            <p className="page-note">Reported by the agent · treated as data</p>
            <ol className="timeline">
              {rows.map((row) => (
                <TimelineRow key={row.id} row={row} />
              ))}
            </ol>
          </>
        )}
      </PageSection>
    </Page>
  );
}

/**
 * The agents' words are rendered as plain React text, so markup in them shows as characters. A
 * task id is cut to its last eight.
 */
function TimelineRow({ row: { taskId, actor, headline, detail, timestamp, tone } }: { row: TrailRow }) {
  return (
    <li data-tone={tone}>
      <h3>
        {actor} · {headline}
      </h3>
      <time dateTime={timestamp} title={new Date(timestamp).toLocaleString()}>
        {clockTime(timestamp)}
      </time>
      <p>{detail}</p>
      {taskId && <small>task {taskId.slice(-8)}</small>}
    </li>
  );
}
