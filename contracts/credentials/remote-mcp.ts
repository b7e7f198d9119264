import { z } from "zod";
import { ZOVA_CREDENTIAL_PREFIXES } from "./prefixes.ts";

export const RemoteMcpScope = z.enum(["read", "write"]);
export type RemoteMcpScope = z.infer<typeof RemoteMcpScope>;

export const REMOTE_MCP_FIRST_TOOL_GROUP = [
  "cloud_workspace_list",
  "cloud_workspace_status",
  "list_tasks",
  "dispatch_status",
  "read_stream",
  "approval_list",
  "approval_review",
] as const;

export const REMOTE_MCP_SECOND_TOOL_GROUP = [
  "cloud_workspace_sleep",
  "cloud_workspace_reset",
  "approval_resolve",
  "approval_file_again",
  "request_child_posture_grant",
  "child_posture_grant_status",
] as const;

/** The tools that an outside agent can reach. */
export const REMOTE_MCP_TOOLS = [
  ...REMOTE_MCP_FIRST_TOOL_GROUP,
  "dispatch",
  "steer",
  "interrupt",
  ...REMOTE_MCP_SECOND_TOOL_GROUP,
  "create_task",
] as const;

/** The first captured part is the credential's id, the second its secret. */
export const REMOTE_MCP_TOKEN_PATTERN = new RegExp(
  `^${ZOVA_CREDENTIAL_PREFIXES.remoteMcp}([a-z0-9]{20,32})_([A-Za-z0-9_-]{43})$`,
);

/** A bearer token. Only its digest is stored. */
export const RemoteMcpToken = z.string().regex(REMOTE_MCP_TOKEN_PATTERN);

/** Letters and digits that nobody mistakes for one another when typing a pairing code. */
export const REMOTE_MCP_USER_CODE_ALPHABET = "ABCDEFGHJKMNPQRSTUVWXYZ23456789";
export const REMOTE_MCP_USER_CODE_LENGTH = 8;
export const REMOTE_MCP_PAIRING_TTL_MS = 600_000;
