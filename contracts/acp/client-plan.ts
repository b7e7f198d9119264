/*
 * Describes what an agent may ask of its host during a session, and how a call or an operation
 * that is not carried out gets reported. The map of methods is the source of both the method type
 * and the list that a plan may advertise. Refusals by the host and reports by a lane adapter have
 * separate sets of codes.
 */
import { z } from "zod";
import { PrefixedDigest } from "../base/forms.ts";

/** Each host method that an agent may call, with the capability that admits it. */
export const acpHostCapabilityByMethod = {
  "fs/read_text_file": "session.fs.read",
  "fs/write_text_file": "session.fs.write",
  "terminal/create": "session.terminal.create",
  "terminal/output": "session.terminal.output",
  "terminal/wait_for_exit": "session.terminal.wait_for_exit",
  "terminal/kill": "session.terminal.kill",
  "terminal/release": "session.terminal.release",
} as const;

/**
 * Taken from the keys of the map, so a method added there joins the type, the list below and the
 * enum in the plan.
 */
export type AcpClientMethod = keyof typeof acpHostCapabilityByMethod;
/**
 * `Object.keys` is typed as plain strings, hence the cast. It holds because the map is a literal
 * with just these keys.
 */
export const acpClientMethods = Object.keys(acpHostCapabilityByMethod) as AcpClientMethod[];

/** Why the host refuses an agent's call. */
export const AcpHostRefusalCode = z.enum([
  "capability_denied",
  "session_mismatch",
  "request_invalid",
  "path_traversal",
  "path_outside_worktree",
  "path_not_readable",
  "path_not_writable",
  "path_read_denied",
  "path_data_dir_denied",
  "git_write_denied",
  "symlink_escape",
  "permission_denied",
  "terminal_limit",
  "terminal_not_found",
  "terminal_runtime_unavailable",
  "resource_limit",
]);
export type AcpHostRefusalCode = z.infer<typeof AcpHostRefusalCode>;

/**
 * The digest must have its prefix: 64 bare zeros are refused. A terminal limit of 5 is too big,
 * and four terminals with 65,536 bytes each keep at most 262,144 bytes of output.
 */
export const AcpClientPlan = z.strictObject({
  version: z.literal(1),
  sessionId: z.string().min(1).max(256),
  generation: z.int().min(1),
  planDigest: PrefixedDigest,
  advertisedMethods: z.array(z.enum(acpClientMethods)).max(acpClientMethods.length),
  terminalRegistry: z.strictObject({
    active: z.int().min(0).max(4),
    limit: z.int().min(1).max(4),
    /** Output bytes that are kept for each terminal. */
    outputBytes: z.int().min(1).max(65_536),
  }),
});
export type AcpClientPlan = z.infer<typeof AcpClientPlan>;

/**
 * A closed set: a reason that is not listed makes the whole report fail to parse.
 */
export const AcpUnsupportedReason = z.enum([
  "unsupported_wire_version",
  "malformed_wire_message",
  "content_type_not_advertised",
  "invalid_content_block",
  "unknown_update_variant",
  "malformed_update",
  "unknown_stop_reason",
  "client_method_not_provided",
  "operation_not_implemented",
  "capability_not_advertised",
  "runtime_choice_not_advertised",
  "model_topology_pinned",
  "operation_busy",
]);
export type AcpUnsupportedReason = z.infer<typeof AcpUnsupportedReason>;

/** What a lane adapter reports when it cannot carry out an operation. */
export const AcpUnsupported = z.strictObject({
  kind: z.literal("unsupported"),
  reason: AcpUnsupportedReason,
  subject: z.string().min(1).max(256),
  detail: z.string().min(1).max(2048),
  recovery: z.string().min(1).max(2048),
});
export type AcpUnsupported = z.infer<typeof AcpUnsupported>;
