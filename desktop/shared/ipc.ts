/*
 * Constants and small checks for values that pass between a page and the desktop. The checks take
 * what was sent, often as unknown, and answer with a boolean, a sentence or null instead of
 * throwing, so the caller decides how to refuse. Nothing here keeps state.
 */
import { CrewRole } from "@zova/contracts/roles/crew-role";

export const CONNECTOR_ACCEPT_POSTURES = ["observe", "coordinate"] as const;
/**
 * Read from the contract's enum, so a role added there appears here without an edit.
 */
export const AGENT_ROLES_IPC = CrewRole.options;
export const DESCENDANT_COUNT_CEILING = 24;

/** The lanes that run on the operator's own key, each with the providers that may serve it. */
export const BYOK_DESKTOP_LANE_PROVIDERS = Object.freeze({
  "claude-code": ["anthropic"],
  codex: ["openai", "azure_openai"],
  opencode: ["openai", "azure_openai", "deepseek", "xai", "moonshot", "qwen", "google", "openrouter", "anthropic"],
} as const);
/**
 * Derived from the table's keys, so a new lane needs only its line there; isByokLaneIdIpc follows
 * as well.
 */
export type ByokLaneId = keyof typeof BYOK_DESKTOP_LANE_PROVIDERS;

export const ROLLOVER_MAX_PER_DAY_RANGE = { min: 1, max: 12 } as const;
export const ROLLOVER_HOURS_RANGE = { min: 1, max: 720 } as const;
export const DELEGATION_HOURS_RANGE = { min: 1, max: 720 } as const;
/**
 * Two minutes.
 */
export const DELEGATION_PREVIEW_TTL_MS = 120_000;
export const DELEGATION_JOURNAL_ROWS = 20;

/**
 * A Map, so that a code such as "constructor" finds nothing instead of an inherited member.
 */
const BYOK_FAILURE_SENTENCES = new Map([
  [
    "invalid_input",
    "Refused: the lane, provider or key was not acceptable. Keys are printable ASCII without spaces, up to 1024 characters.",
  ],
  ["request_refused", "The brain refused the request."],
  ["unavailable", "The brain could not be reached."],
  ["keychain_unavailable", "The macOS Keychain is not available."],
  ["keychain_invalid_input", "The Keychain refused the key's shape."],
  ["keychain_write_failed", "Writing to the Keychain failed."],
  ["keychain_timeout", "The Keychain did not answer in time."],
  ["keychain_locked", "The Keychain is locked."],
  ["keychain_denied", "Keychain access was denied."],
  ["keychain_delete_failed", "Removing the Keychain item failed."],
  [
    "coordinates_unknown",
    "Cannot remove: the brain could not report where this key is stored, because the lane's reference is unreadable. Nothing was changed. Set a new key for this lane to replace the reference, then remove it. If setting a key also refuses (the lane's generation counter is unreadable too), discard the unreadable record: run zova keys remove <lane> --discard-unreadable, or use \"Discard unreadable key record\" in the desktop BYOK settings.",
  ],
  ["activate_failed", "The key was stored but activation failed."],
  [
    "unknown",
    "State unknown: ZOVA could not confirm whether the new key is active, so its Keychain item was left in place. Run zova keys status.",
  ],
]);

/**
 * Undefined for a code without a sentence, so the caller needs words of its own for that case.
 */
export function byokFailureSentence(code: string): string | undefined {
  return BYOK_FAILURE_SENTENCES.get(code);
}

export function isByokLaneIdIpc(value: unknown): value is ByokLaneId {
  // The type is checked first because Object.hasOwn turns its key into a string: the array
  // ["codex"] would otherwise pass as a lane.
  return typeof value === "string" && Object.hasOwn(BYOK_DESKTOP_LANE_PROVIDERS, value);
}

export function isStructuredQuestionSetView(view: object): boolean {
  // Strictly the number 2; the string "2" fails, and so does a view without the member.
  return "version" in view && view.version === 2;
}

/** Who reviews a lane's work: always another vendor. */
export function reviewerLaneFor(author: string): { vendor: string; model?: string } | null {
  // claude-code can't review itself, so its work goes to codex, with no model named. An author
  // that neither line knows, such as cursor, gets null.
  if (author === "claude-code") return { vendor: "codex" };
  return ["codex", "opencode", "kiro"].includes(author) ? { vendor: "claude-code", model: "opus" } : null;
}

/** What stands where the settings' write lock would be, as a person would call it. */
export function settingsProfileLockNoun(kind: string | undefined): string {
  switch (kind) {
    case "directory":
      return "empty directory";
    case "file":
      return "file";
    case "symlink":
      return "symbolic link";
    // Takes an absent kind as well as an unknown one.
    default:
      return "entry";
  }
}

export function descendantCapError(value: unknown): string | null {
  // Number.isInteger doesn't convert, so "3", 2.5 and NaN fail here, and the casts after it hold.
  const fits = Number.isInteger(value) && (value as number) >= 1 && (value as number) <= DESCENDANT_COUNT_CEILING;
  // Null means that the value fits; the text is the error.
  return fits ? null : `must be an integer from 1 to ${DESCENDANT_COUNT_CEILING}`;
}
