/** The lanes that can run in a cloud cell. */
export const CLOUD_VENDORS = ["claude-code", "codex", "opencode", "kiro", "cursor"] as const;
/** Those of them that sign in from the cloud panels. */
export const CLOUD_SIGNIN_VENDORS = ["claude-code", "codex"] as const;

export function signinOutcome(session: { phase: string; failureMessage?: string }): string | undefined {
  return session.phase === "signed_in" ? "Signed in." : session.failureMessage;
}
