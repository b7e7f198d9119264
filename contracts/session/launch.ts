/*
 * Builds the strict schemas of a session launch from three plain groups of fields, so that the
 * full fingerprint and its two narrower views share the same definitions. The tool policy stands
 * beside them, and a fingerprint holds only a digest of it.
 */
import { z } from "zod";
import { PrefixedDigest, trimmedText } from "../base/forms.ts";

/**
 * The fingerprint takes this number as a literal, so after a change here records with the former
 * number no longer parse.
 */
export const SESSION_LAUNCH_FINGERPRINT_VERSION = 1;

export const LaunchText = trimmedText(4096);

const workspace = { workspacePath: LaunchText };

const identity = {
  vendorId: LaunchText,
  principalId: LaunchText,
  chatId: LaunchText,
  missionId: LaunchText,
  roleContractId: LaunchText,
  roleContractVersion: z.int().min(1),
  capabilityMode: LaunchText,
};

/**
 * Between 1 and 128 bindings are needed; their order is kept and duplicates pass.
 */
const shape = {
  toolPolicyDigest: PrefixedDigest,
  sandboxDigest: PrefixedDigest,
  model: LaunchText,
  mode: LaunchText,
  mcpBindings: z.array(LaunchText).min(1).max(128),
};

/** Who launched a session, for what, and how. Only a session with the same fingerprint may serve a new job. */
export const SessionLaunchFingerprint = z.strictObject({
  version: z.literal(SESSION_LAUNCH_FINGERPRINT_VERSION),
  ...workspace,
  ...identity,
  ...shape,
});
export type SessionLaunchFingerprint = z.infer<typeof SessionLaunchFingerprint>;

/**
 * Strict, so a whole fingerprint is refused here for its version and shape keys; pick the fields
 * out first.
 */
export const LaunchIdentity = z.strictObject({ ...workspace, ...identity });
export type LaunchIdentity = z.infer<typeof LaunchIdentity>;

export const LaunchShape = z.strictObject({ ...workspace, ...shape });
export type LaunchShape = z.infer<typeof LaunchShape>;

/** The policy whose digest a fingerprint carries. */
export const ToolPolicy = z.strictObject({
  version: z.literal(1),
  enforcementRole: LaunchText,
  allowedTools: z.array(LaunchText),
  deniedTools: z.array(LaunchText),
  permissionMode: LaunchText,
  allowsWriteTools: z.boolean(),
  mcpServerPolicy: z.strictObject({ governedServerName: LaunchText, serverNames: z.array(LaunchText).min(1) }),
  acpClientCapabilities: z.array(LaunchText),
  launchGuard: PrefixedDigest,
});
export type ToolPolicy = z.infer<typeof ToolPolicy>;
