/*
 * Shows the command lines a user still has to run for one agent. The texts come from that vendor's
 * readiness entry in the registry, and each line goes away once its flag says the step is done.
 * With `installed` true and `signedIn` false, only the sign-in line is left. The Kiro guide
 * depends on the vendor alone, so it stays even when both steps are done.
 */
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import type { VendorId } from "@zova/contracts/vendors/vendor-id";
import { CopyButton } from "../controls/copy-button.tsx";
import { KiroSetup } from "../vendors/kiro-setup.tsx";

export interface SetupCommandsProps {
  vendor: VendorId;
  installed: boolean;
  signedIn: boolean;
}

/** The commands that install an agent and sign it in, as far as they are due. */
export function SetupCommands({ vendor, installed, signedIn }: SetupCommandsProps) {
  const { displayName, readiness } = VENDOR_REGISTRY[vendor];
  return (
    <>
      {!installed && <Command title="Install" name={`${displayName} install`} command={readiness.installCommand} />}
      {!signedIn && <Command title="Sign in" name={`${displayName} sign-in`} command={readiness.loginCommand} />}
      {vendor === "kiro" && (
        <details className="setup-guide">
          <summary>Kiro setup guide</summary>
          <KiroSetup run={() => window.zova.kiroSetupCheck()} />
        </details>
      )}
    </>
  );
}

function Command({ title, name, command }: { title: string; name: string; command: string | undefined }) {
  // A vendor with no command for a step, or an empty one, gets no line at all instead of a copy
  // button with nothing to copy.
  if (!command) return null;
  // The installer note hangs on the command's text: one that pipes into `sh` or `bash`, such as
  // `curl … | bash`, gets it, while a plain package manager command does not.
  return (
    <div className="command-line">
      <span>{title}</span>
      <code>{command}</code>
      <CopyButton text={command} what={`${name} command`} />
      {/\|\s*(sh|bash)\b/.test(command) && (
        <small>Shell installer: download and inspect first, before running it.</small>
      )}
    </div>
  );
}
