/*
 * Renders an alert that explains why settings can't be saved, with a body chosen by the profile's
 * health. Permission and lock problems get only instructions, since the operator has to solve them
 * outside the app. A damaged or unreadable file gets a form whose telemetry choice goes out
 * through `onRepair`. The banner keeps no health of its own, so it goes away only when the profile
 * passed in changes.
 */
import { useState } from "react";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { settingsProfileLockNoun } from "../../shared/ipc.ts";
import { Button } from "../controls/button.tsx";
import { CheckboxField } from "../controls/checkbox.tsx";
import { useAttempt } from "../use-attempt.ts";
import "./settings.css";

export interface SettingsProfileBannerProps {
  profile: Pick<DesktopState, "profileHealth" | "profilePath" | "profileLockKind">;
  /**
   * The resolved value is not used here; a successful repair shows only once the caller passes a
   * new `profileHealth`.
   */
  onRepair: (choice: { telemetryEnabled: boolean }) => Promise<unknown>;
}

/** Why settings can't be saved, and the way out. */
export function SettingsProfileBanner({ profile, onRepair }: SettingsProfileBannerProps) {
  const health = profile.profileHealth;
  // A missing health counts as no problem, and so does a file that does not exist yet. A health
  // value that is neither listed here nor handled below would show the heading with no advice
  // under it.
  if (!health || health === "ok" || health === "absent") return null;
  return (
    <section role="alert" aria-label="Settings profile" className="settings-profile-banner">
      <h2>ZOVA cannot save settings on this machine</h2>
      {health === "inaccessible" && <Inaccessible path={profile.profilePath} />}
      {health === "locked" && <Locked path={profile.profilePath} lockKind={profile.profileLockKind} />}
      {(health === "malformed" || health === "unreadable") && (
        <Repair path={profile.profilePath} malformed={health === "malformed"} onRepair={onRepair} />
      )}
    </section>
  );
}

/**
 * An empty path would leave a hole in the sentences, so words stand in for it.
 */
const pathWords = (path: string) => path || "your ZOVA settings file";

function Inaccessible({ path }: { path: string }) {
  return (
    <>
      <p>
        ZOVA cannot read {pathWords(path)} — the folder its settings live in — so this launch is running on defaults and
        no change here can be saved. This is a permission problem on that folder, not a damaged settings file.
      </p>
      <p>
        Give the account running ZOVA read and write access to this folder (check its owner and permissions), then
        reopen ZOVA. Nothing inside it has been changed, and ZOVA will not change its permissions for you.{" "}
        <code>{pathWords(path)}</code>
      </p>
    </>
  );
}

function Locked({ path, lockKind }: { path: string; lockKind?: string }) {
  // A missing kind is read as "directory", here and in the noun below, so both paragraphs speak of
  // the same thing. Another kind, such as a plain file, gets the text about something foreign
  // standing in the lock's place.
  const own = !lockKind || lockKind === "directory";
  const noun = settingsProfileLockNoun(lockKind ?? "directory");
  return (
    <>
      <p>
        {own
          ? "A previous ZOVA left a write lock behind, so every settings change — including connecting GitHub — is refused until it is gone."
          : `Something that is not ZOVA's write lock — a ${noun} — is standing where the lock goes, so every settings change, including connecting GitHub, is refused until it is gone.`}
      </p>
      <p>
        ZOVA never removes a lock itself: whoever holds it may be a live ZOVA writing a preference, and no age check can
        tell that apart from a crash. Quit every ZOVA on this machine, delete this {noun}, then reopen ZOVA.{" "}
        <code>{pathWords(path)}</code>
      </p>
    </>
  );
}

interface RepairProps extends Pick<SettingsProfileBannerProps, "onRepair"> {
  path: string;
  malformed: boolean;
}

function Repair({ path, malformed, onRepair }: RepairProps) {
  // Starts ticked: pressing Repair without touching the box sends `telemetryEnabled: true`. The
  // choice is held only in this component until then.
  const [telemetryEnabled, setTelemetryEnabled] = useState(true);
  // While `busy` is set both the checkbox and the button are disabled, so the choice can't change
  // under a running repair and a second one can't be started from here.
  const { busy, fault, run } = useAttempt("The repair did not run, and nothing was changed.");
  return (
    <>
      <p>
        This launch is running on default settings because {pathWords(path)}{" "}
        {malformed ? "is not readable as settings." : "cannot be read."} Until it is repaired every change here is
        refused — including connecting GitHub — and the machine's real settings are discarded on every launch.
      </p>
      <p>
        Repair writes a fresh settings file and keeps the existing bytes as{" "}
        <code>{pathWords(path)}.corrupt-&lt;timestamp&gt;</code>. Nothing is deleted.
      </p>
      <CheckboxField checked={telemetryEnabled} disabled={busy} onCheckedChange={setTelemetryEnabled}>
        Share anonymous usage telemetry — the choice the new settings file records. Change it any time in Settings.
      </CheckboxField>
      <Button variant="default" disabled={busy} onClick={() => run(() => onRepair({ telemetryEnabled }))}>
        {busy ? "Repairing…" : "Repair settings file"}
      </Button>
      {fault && <p className="settings-error">{fault}</p>}
    </>
  );
}
