/*
 * Decides whether the desktop is locked for want of a GitHub identity, and holds requests to that
 * decision. `createGitHubGate` works out the state from the build's requirement, the credential
 * and the stored local choice, caching nothing. `installGitHubIpcGate` wraps a registry and asks
 * `locked` on each call, using two tables drawn from the request rows: which channels are exempt,
 * and which reply fields survive the lock. Continuing without a sign-in stores the local choice,
 * which the next check picks up.
 */
import {
  chooseLocalMode,
  type IdentityNeeded,
  identityNeededFor,
  localModeChosen,
} from "@zova/client/github-identity-gate";
import type { RequestRegistry } from "@zova/shell/shell";
import { channelOf, REQUEST_METHODS, requestRow } from "../shared/channels.ts";
import type { GitHubGateState } from "../shared/desktop-state.ts";
import type { RequestHandlers } from "./request-handlers.ts";

/**
 * "unarmed" means that no identity is required, "local" that the operator chose to go on without a
 * credential. Only "locked" holds requests back.
 */
export type DesktopIdentityState = "unarmed" | "open" | "local" | "locked";

export interface GitHubGate {
  /** Nothing new may be started for the operator yet. */
  locked(): boolean;
  identityState(): DesktopIdentityState;
  /** What the pages see. */
  state(): GitHubGateState & { identityNeeded?: IdentityNeeded };
}

/** Asked anew each time, so that a sign-in or the choice of local mode opens everything at once. */
export function createGitHubGate(options: {
  required: boolean;
  dataDir: string;
  hasCredential(): boolean;
}): GitHubGate {
  const { required, dataDir, hasCredential } = options;
  const identityState = () => {
    // The order sets the precedence: no requirement beats everything, and a credential beats the
    // local choice, so signing in later turns "local" into "open".
    if (!required) return "unarmed";
    if (hasCredential()) return "open";
    return localModeChosen(dataDir) ? "local" : "locked";
  };

  return {
    identityState,
    locked: () => identityState() === "locked",
    state() {
      const identity = identityState();
      // Not locked, but `satisfied` still tells whether a credential exists.
      if (identity === "unarmed") return { required, satisfied: hasCredential() };
      if (identity !== "local") return { required, satisfied: identity === "open" };
      const identityNeeded = identityNeededFor({
        feature: "Cloud workspaces and pairing",
        why: "a cloud cell is tied to your GitHub account",
        surface: "desktop",
      });
      return { required, satisfied: true, localMode: true, identityNeeded };
    },
  };
}

/**
 * Both tables are built once, at load, from open rows only. Kept fields on a row that isn't open
 * would have no effect.
 */
const openMethods = REQUEST_METHODS.filter((method) => requestRow(method).open);
export const GITHUB_GATE_EXEMPT_CHANNELS: ReadonlySet<string> = new Set(openMethods.map(channelOf));
export const GITHUB_GATE_LOCKED_REPLY_FIELDS: ReadonlyMap<string, readonly string[]> = new Map(
  openMethods.flatMap((method) => {
    const { keptWhileLocked } = requestRow(method);
    // The doubled brackets leave one key and value pair after flattening; the empty array adds no
    // entry.
    return keptWhileLocked ? [[channelOf(method), keptWhileLocked]] : [];
  }),
);

/** A registry whose every channel obeys the gate. Features register on this one only. */
export function installGitHubIpcGate(registry: RequestRegistry, locked: () => boolean): RequestRegistry {
  const refuses = (channel: string) => !GITHUB_GATE_EXEMPT_CHANNELS.has(channel) && locked();

  return {
    handle(channel, handler) {
      const kept = GITHUB_GATE_LOCKED_REPLY_FIELDS.get(channel);
      registry.handle(channel, async (event, ...values) => {
        if (refuses(channel)) throw new Error(githubGateRefusal(channel));
        const reply = await handler(event, ...values);
        // Asked again after the handler, so a request that itself unlocks the gate gets its full
        // reply. An open channel without kept fields answers in full even while locked.
        return kept && locked() ? lockedReply(reply, kept) : reply;
      });
    },
    on(channel, listener) {
      registry.on(channel, (event, ...values) => {
        if (refuses(channel)) console.error(`[github-gate] dropped gated send: ${channel}`);
        else listener(event, ...values);
      });
    },
  };
}

export function githubGateRefusal(channel: string): string {
  return `ZOVA is locked until a GitHub identity is verified (${channel} is gated). Sign in with GitHub on the gate screen — observation, stops, approvals, and updates remain available while locked.`;
}

export function registerContinueWithoutSignIn(
  { handle }: RequestHandlers,
  context: { dataDir: string; gate: GitHubGate; onOpened(): void },
): void {
  const { dataDir, gate, onOpened } = context;
  handle("continueWithoutSignIn", () => {
    // Taken before the choice is stored, because the gate sees it at once. `onOpened` thus runs
    // only on a real change from locked to unlocked, and a repeated request just answers ok.
    const wasLocked = gate.locked();
    if (!chooseLocalMode(dataDir)) {
      throw new Error(
        "ZOVA could not save your choice to continue without signing in. Check that the ZOVA data folder is writable, then try again.",
      );
    }
    if (wasLocked && !gate.locked()) onOpened();
    return { ok: true } as const;
  });
}

function lockedReply(reply: unknown, kept: readonly string[]): Record<string, unknown> {
  if (typeof reply !== "object" || reply === null) return {};
  // Kept fields that the reply lacks are left out rather than sent as undefined. With `ok` and
  // `reason` kept, `{ reason: "r", ok: false, account: "x" }` loses only `account`.
  const fields = kept.filter((field) => Object.hasOwn(reply, field));
  return Object.fromEntries(fields.map((field) => [field, (reply as Record<string, unknown>)[field]]));
}
