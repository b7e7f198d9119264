import type { DesktopState } from "../../shared/desktop-state.ts";
import type { ZovaBridge } from "../../shared/requests.ts";
import { keepUnchanged } from "../keep-unchanged.ts";

/** Reads the desktop's state. As long as nothing has changed, the answer is the very same object. */
export function createDesktopReader(zova: Pick<ZovaBridge, "getState">): () => Promise<DesktopState> {
  let known: DesktopState | undefined;
  return async () => {
    const next = await zova.getState();
    known = keepUnchanged(known, withoutSeconds(throughOutage(known, next)));
    return known;
  };
}

/** An offline answer has no lists: the window goes on with the last ones, so that a short outage closes nothing. */
function throughOutage(before: DesktopState | undefined, next: DesktopState): DesktopState {
  if (next.online || !before) return next;
  const { chats, archivedChats, tasks, dispatchJobs, approvals, questions, auditEvents, fleet, readiness } = before;
  return { ...next, chats, archivedChats, tasks, dispatchJobs, approvals, questions, auditEvents, fleet, readiness };
}

/** An age that grows with every answer would redraw the window each time; whole minutes tell as much. */
function withoutSeconds(state: DesktopState): DesktopState {
  const { ageMs } = state.readinessMeta;
  if (ageMs === null) return state;
  return { ...state, readinessMeta: { ...state.readinessMeta, ageMs: Math.floor(ageMs / 60_000) * 60_000 } };
}
