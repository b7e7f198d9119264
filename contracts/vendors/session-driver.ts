import { frozen } from "../base/frozen.ts";
import { type LaneControl, laneControls } from "./lane-profile.ts";

export type SessionDriver = "claude-sdk" | "codex-app-server" | "acp" | "terminal" | "none";

export interface SessionCapability {
  driver: SessionDriver;
  /** A running session takes a further turn. */
  canSend: boolean;
  canInterrupt: boolean;
  canResume: boolean;
  /** The vendor's own session id survives and can be opened again. */
  persistsSessionHandle: boolean;
}

export const NO_SESSION_CAPABILITY: Readonly<SessionCapability> = frozen({
  driver: "none",
  canSend: false,
  canInterrupt: false,
  canResume: false,
  persistsSessionHandle: false,
});

export const unenforceableControlsByDriver: Readonly<Record<SessionDriver, readonly LaneControl[]>> = frozen({
  "claude-sdk": [],
  "codex-app-server": [],
  acp: laneControls,
  terminal: laneControls,
  none: [],
});
