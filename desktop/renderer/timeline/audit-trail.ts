/*
 * Turns lane events into display rows, one row per event and in the same order. The kind picks a
 * headline and tone, the laneId becomes a readable actor, and the message is flattened to one
 * short line. A kind or lane that the tables don't know still yields a row, worded from the raw
 * value.
 */
import type { LaneEvent } from "@zova/contracts/events/lane-event";
import { isVendorId } from "@zova/contracts/vendors/vendor-id";
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";

/** One thing that happened. Its text comes from agents: it is shown, never acted upon. */
export interface TrailRow {
  id: string;
  taskId: string | null;
  actor: string;
  headline: string;
  detail: string;
  timestamp: string;
  tone: TrailTone;
}

export type TrailTone = "active" | "attention" | "complete" | "neutral";

const HEADLINES = new Map<string, readonly [headline: string, tone: TrailTone]>([
  ["task.started", ["Started work", "active"]],
  ["task.progress", ["Reported progress", "active"]],
  ["task.blocked", ["Reported a blocker", "attention"]],
  ["task.completed", ["Completed work", "complete"]],
  ["approval.requested", ["Requested a human decision", "attention"]],
  ["approval.auto", ["Auto-approved a policy-bound action", "neutral"]],
  ["handoff.created", ["Created a handoff", "neutral"]],
  ["workflow.proposed", ["Proposed a workflow", "attention"]],
  ["workflow.applied", ["Applied a workflow", "active"]],
  ["loop.started", ["Started a loop", "active"]],
  ["loop.iteration", ["Completed a loop iteration", "active"]],
  ["loop.stopped", ["Stopped a loop", "neutral"]],
  ["fleet.updated", ["Updated the local fleet", "neutral"]],
]);

const LONGEST_DETAIL = 180;

export function buildAuditTrail(events: readonly LaneEvent[]): TrailRow[] {
  return events.map(({ id, kind, laneId, taskId, message, timestamp }) => {
    // An unlisted kind reads as its own words, so "workflow.step.started" becomes "workflow step
    // started" in a neutral tone.
    const [headline, tone] = HEADLINES.get(kind) ?? ([kind.replaceAll(".", " "), "neutral"] as const);
    return { id, taskId, actor: actorOf(laneId), headline, detail: oneLine(message), timestamp, tone };
  });
}

function oneLine(message: string): string {
  const line = message.replace(/\s+/g, " ").trim();
  // Cuts only past the limit: a line of exactly 180 characters stays whole, a longer one keeps 177
  // and gains an ellipsis.
  return line.length > LONGEST_DETAIL ? `${line.slice(0, LONGEST_DETAIL - 3)}…` : line;
}

const OTHERS = new Map([
  ["zova", "ZOVA"],
  ["zova-chat", "ZOVA"],
  ["zova-orchestrator", "ZOVA"],
  ["operator", "Operator"],
  ["human:desktop", "Operator"],
]);

/** "codex_2" is the second Codex. */
function actorOf(laneId: string): string {
  const lane = laneId.replaceAll("_", "-");
  // Tries the whole id before the part ahead of its last dash, so "claude-code" matches as it
  // stands while "codex-2" falls back to "codex".
  const vendor = [lane, lane.slice(0, lane.lastIndexOf("-"))].find(isVendorId);
  // The last resort is the id as it came, so "night_shift" keeps its underscore.
  if (!vendor) return OTHERS.get(lane) ?? laneId;
  // A bare vendor id leaves an empty suffix, which the filter drops to avoid a trailing space.
  return [vendorLabel(vendor), lane.slice(vendor.length + 1)].filter(Boolean).join(" ");
}
