/**
 * Whether each agent gets a sandbox of its own. That takes macOS's sandbox-exec and a profile for each vendor;
 * neither exists here, and nobody may rely on a sandbox that isn't there.
 */
export function managedChildWillBeConfined(): boolean {
  return false;
}

/** The operator wants no runner at all rather than one with unconfined agents. */
export function sandboxRequiredByEnv(env: NodeJS.ProcessEnv = process.env): boolean {
  return env.ZOVA_REQUIRE_SANDBOX === "1";
}

export function describeSandboxAvailability(): string {
  return "Agents run without a sandbox: ZOVA has none for this system.";
}
