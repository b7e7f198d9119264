/*
 * Stacks the one-line messages above the workspace from two sources: the store's own notice about
 * the last action, and what can be derived from the desktop state. Runtime notices are worked out
 * anew from each desktop state and then filtered by the folded ids, so folding hides a line
 * without touching its cause. Dismissing the action notice clears it from the store for good.
 */
import { useEffect, useMemo, useState } from "react";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { Button } from "../controls/button.tsx";
import { cn } from "../controls/cn.ts";
import { IconClose } from "../controls/icons.tsx";
import type { RuntimeNotice, RuntimeNoticeAction } from "../notices/runtime-notice.ts";
import { ApproveAllSwitch } from "../settings/approve-all-switch.tsx";
import { approveAll } from "./decision-actions.ts";
import { foldNotice } from "./notices.ts";
import { openSettings } from "./open-settings.ts";
import { runtimeNotices } from "./runtime-notices.ts";
import { useApp, useAppState } from "./use-app.ts";

/** The lines above the workspace: what was just done, what stands allowed, and first of all what is broken. */
export function CentreNotices({ desktop }: { desktop: DesktopState }) {
  const app = useApp();
  const notice = useAppState((state) => state.notice);
  const folded = useAppState((state) => state.foldedNoticeIds);
  const notices = useMemo(() => runtimeNotices(desktop).filter(({ id }) => !folded.includes(id)), [desktop, folded]);
  // One error among the runtime notices moves the line about the last action from the top to the
  // bottom. With only a warning present it still comes first.
  const broken = notices.some(({ tone }) => tone === "error");
  const done = notice && (
    <div className="system-line" role="status">
      <span>{notice.text}</span>
      <Dismiss onClick={() => app.state.set({ notice: null })} />
    </div>
  );
  return (
    <>
      {!broken && done}
      {notices.length > 0 && (
        <section aria-label="Runtime notices">
          {notices.map((notice) => (
            <RuntimeLine
              key={notice.id}
              notice={notice}
              onAction={(action) => openSettings(app, action)}
              onFold={() => foldNotice(app, notice.id, true)}
            />
          ))}
        </section>
      )}
      <StandingConsent desktop={desktop} />
      {broken && done}
    </>
  );
}

/** A restart of the brain takes less: only what lasts is worth a line. */
const OUTAGE_MS = 3000;

/**
 * The parent binds both callbacks to the store; the line itself only knows whether it is due.
 */
interface RuntimeLineProps {
  notice: RuntimeNotice;
  onAction: (action: RuntimeNoticeAction) => void;
  onFold: () => void;
}

/**
 * Every notice shows at once except control-plane-offline, which renders nothing for its first
 * 3000 ms. If the outage ends after 2 seconds, the notice leaves the list, the line unmounts and
 * the operator has seen nothing. The parent's key by notice id keeps the line mounted from one
 * poll to the next.
 */
function RuntimeLine({ notice: { id, tone, text, action }, onAction, onFold }: RuntimeLineProps) {
  const [due, setDue] = useState(id !== "control-plane-offline");
  // The empty dependency list counts the wait from mount; depending on the notice would start it
  // again whenever a poll brings a new object. For lines already due the timer changes nothing.
  useEffect(() => {
    const timer = setTimeout(() => setDue(true), OUTAGE_MS);
    return () => clearTimeout(timer);
  }, []);
  if (!due) return null;
  return (
    <div
      className={cn("system-line runner-banner", tone, id === "control-plane-offline" && "offline-banner")}
      role="status"
      data-notice={id}
    >
      <span>{text}</span>
      {action && (
        <Button size="sm" data-action={action.kind} onClick={() => onAction(action)}>
          {action.label}
        </Button>
      )}
      <Dismiss title="Fold this into the status pill below" onClick={onFold} />
    </div>
  );
}

/** Agents that approve for themselves are never out of sight, once somebody has turned that on. */
function StandingConsent({ desktop: { consentAll, online } }: { desktop: DesktopState }) {
  const app = useApp();
  // approveAll holds this flag until its poll is through, so the switch stays locked until the
  // consent shown is freshly read.
  const saving = useAppState((state) => state.savingConsent);
  // The sentence names who turned it on and when, so without a recorded flip there is no line,
  // even while consent is enabled.
  if (!consentAll?.enabled || !consentAll.lastFlip) return null;
  const { actor, at } = consentAll.lastFlip;
  return (
    <div className="system-line warning">
      <span>
        Approve all agents is on. Turned on by {actorWords(actor)} at {new Date(at).toLocaleString()}.
      </span>
      <ApproveAllSwitch
        consent={consentAll}
        disabled={!online || saving}
        onChange={(enabled) => void approveAll(app, enabled)}
      />
    </div>
  );
}

/**
 * Only the surface "mcp-seat" names a vendor and a job. "cli" reads as a person via the CLI, and
 * any other surface counts as Desktop.
 */
function actorWords({ surface, vendor, jobId }: { surface: string; vendor?: string; jobId?: string }): string {
  if (surface === "mcp-seat") return `attached coordinator (${vendor}, job ${jobId})`;
  return surface === "cli" ? "a person via the CLI" : "a person via Desktop";
}

function Dismiss({ title = "Dismiss this notice", onClick }: { title?: string; onClick: () => void }) {
  return (
    <Button size="icon" variant="ghost" aria-label="Dismiss this notice" title={title} onClick={onClick}>
      <IconClose size={13} />
    </Button>
  );
}
