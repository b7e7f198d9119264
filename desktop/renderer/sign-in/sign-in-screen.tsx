/*
 * Draws the welcome screen with a single way on, the button that runs onContinue through
 * useAttempt. The screen never hides itself: after a successful choice the parent has to put
 * something else in its place. The state is passed on whole to the profile banner and isn't read
 * here.
 */
import { useId } from "react";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { Button } from "../controls/button.tsx";
import { SettingsProfileBanner, type SettingsProfileBannerProps } from "../settings/settings-profile-banner.tsx";
import { useAttempt } from "../use-attempt.ts";
import "./sign-in-screen.css";

export interface SignInScreenProps {
  state: DesktopState;
  /**
   * Typed by the banner's own prop, so the two can't drift apart.
   */
  onRepairProfile: SettingsProfileBannerProps["onRepair"];
  /** Fails with a sentence for the operator. */
  onContinue: () => Promise<unknown>;
}

/** Stands in place of the desk until the operator has chosen how to go on. */
export function SignInScreen({ state, onRepairProfile, onContinue }: SignInScreenProps) {
  // Ties the dialog to its heading, which gives it its accessible name.
  const titleId = useId();
  // While busy is set the button is disabled, so a second click can't start the choice again;
  // fault appears as an alert below it.
  const { busy, fault, run } = useAttempt("Your choice was not saved. Try again.");
  return (
    <main className="app quiet github-gate-screen">
      <section role="dialog" aria-labelledby={titleId} className="sign-in-card">
        <img src="./assets/zova-mark.svg" alt="" width={40} height={40} />
        <h1 id={titleId}>Welcome to ZOVA</h1>
        <p>
          Chats, agents, memory, the code graph and review all work on this machine without an account. Cloud workspaces
          and pairing ask you to sign in when you use them.
        </p>
        <p>
          ZOVA sends anonymous usage data to improve the product. You can turn this off any time in Settings → Privacy.
        </p>
        <SettingsProfileBanner profile={state} onRepair={onRepairProfile} />
        <Button variant="default" disabled={busy} onClick={() => run(onContinue)}>
          Continue without signing in
        </Button>
        {fault && <p role="alert">{fault}</p>}
      </section>
    </main>
  );
}
