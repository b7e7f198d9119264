/*
 * Checks Agent Client Protocol messages and gives them types. Short string forms at the top set
 * the lengths, larger schemas combine them, and the record at the end offers the messages by name.
 * Messages are plain objects, so unknown members are dropped and an agent may send more than is
 * read here. `SessionView` is strict instead and refuses what it does not know.
 */
import { z } from "zod";

// The messages of the Agent Client Protocol as a lane reads them: bounded, and without what the lane does not use.

const text = (max: number, min = 1) => z.string().min(min).max(max);

/**
 * The minimum defaults to 1, so an empty id or label is refused. Forms that pass 0 as their second
 * argument, such as `FreeText`, accept the empty string.
 */
const Id = text(256);
const Label = text(256);
const FreeText = text(2048, 0);
const Description = text(1024, 0);
const MimeType = text(256, 0);
const Uri = text(4096);
const Cwd = text(2048);
/**
 * Takes an object with any members and returns an empty one: `{ more: 1 }` becomes `{}`.
 */
const EmptyRecord = z.object({});
/**
 * A missing flag stays undefined and does not become false.
 */
const Flag = z.boolean().optional();

/**
 * The defaults stand in for missing members, not for null, which is refused there. Session
 * capabilities are objects, not flags, and parsing empties them, so a reader can tell only whether
 * one is present. Any integer passes as the protocol version; comparing it is left to the caller.
 */
const InitializeResult = z.object({
  protocolVersion: z.int(),
  agentCapabilities: z
    .object({
      loadSession: Flag,
      promptCapabilities: z.object({ image: Flag, audio: Flag, embeddedContext: Flag }).optional(),
      mcpCapabilities: z.object({ http: Flag, sse: Flag }).optional(),
      sessionCapabilities: z
        .object({
          list: EmptyRecord.nullish(),
          resume: EmptyRecord.nullish(),
          close: EmptyRecord.nullish(),
          delete: EmptyRecord.nullish(),
        })
        .nullish(),
    })
    .default({}),
  authMethods: z
    .array(z.object({ id: Id, name: Label, description: Description.nullish() }))
    .max(64)
    .default([]),
  agentInfo: z.object({ name: Label, version: Label, title: text(256, 0).nullish() }).optional(),
});

/**
 * `type` selects the form, and an unknown type fails. For an embedded resource the union tries the
 * text form first, so one that has both `text` and `blob` comes out with its text alone.
 */
const ContentBlock = z.discriminatedUnion("type", [
  z.object({ type: z.literal("text"), text: z.string() }),
  z.object({ type: z.literal("image"), data: z.string().min(1), mimeType: Label, uri: text(4096, 0).optional() }),
  z.object({ type: z.literal("audio"), data: z.string().min(1), mimeType: Label }),
  z.object({
    type: z.literal("resource_link"),
    uri: Uri,
    name: Label,
    mimeType: MimeType.optional(),
    title: text(256, 0).optional(),
    description: Description.optional(),
    size: z.int().min(0).optional(),
  }),
  z.object({
    type: z.literal("resource"),
    resource: z.union([
      z.object({ uri: Uri, text: z.string(), mimeType: MimeType.optional() }),
      z.object({ uri: Uri, blob: z.string(), mimeType: MimeType.optional() }),
    ]),
  }),
]);

const AvailableCommand = z.object({
  name: Label,
  description: Description.optional(),
  input: z.object({ hint: FreeText }).nullish(),
});
const AvailableCommands = z.array(AvailableCommand).max(256);

const ConfigValue = z.union([z.string(), z.boolean()]);
const ConfigType = z.enum(["select", "boolean"]);
/**
 * A null description is accepted, but a null category is refused, since that member may only be
 * missing. One bad option fails the whole list it stands in.
 */
const ConfigOption = z.object({
  id: Id,
  name: FreeText,
  description: FreeText.nullish(),
  category: FreeText.optional(),
  type: ConfigType,
  currentValue: ConfigValue,
  options: z
    .array(z.object({ value: Id, name: FreeText, description: FreeText.optional() }))
    .max(512)
    .optional(),
});
const ConfigOptions = z.array(ConfigOption).max(64);

const Choices = z.array(z.object({ id: Id, name: FreeText, description: FreeText.nullish() })).max(64);
const Modes = z.object({ currentModeId: Id, availableModes: Choices });
const Models = z.object({ currentModelId: Id, availableModels: Choices });

/**
 * All three parts may be missing or null, so an empty object is a valid configuration.
 */
const SessionConfiguration = z.object({
  modes: Modes.nullish(),
  models: Models.nullish(),
  configOptions: ConfigOptions.nullish(),
});

/**
 * Every member must be present here: what is not known is written as null or as an empty list, so
 * a reader need not handle undefined.
 */
const SessionView = z.strictObject({
  modes: Modes.nullable(),
  models: Models.nullable(),
  configOptions: ConfigOptions,
  availableCommands: AvailableCommands,
  sessionTitle: FreeText.nullable(),
  sessionUpdatedAt: FreeText.nullable(),
});

/**
 * Limits the number of values without looking into them: 256 nulls pass, 257 do not.
 */
const AnyValues = z.array(z.unknown()).max(256);
/**
 * A plain record of members, not a schema, so that both tool call variants can spread it beside
 * their own literal. Kind and status are free text, so a value new to this code does not fail the
 * update.
 */
const toolCall = {
  toolCallId: Id,
  title: FreeText.optional(),
  kind: FreeText.optional(),
  status: FreeText.optional(),
  content: AnyValues.optional(),
  locations: AnyValues.optional(),
  rawInput: z.unknown().optional(),
};

/**
 * The `sessionUpdate` member selects the variant; an unknown one such as "dance" is refused, not
 * skipped. The three kinds of message chunk share a form and therefore a branch. In
 * `session_info_update`, null and missing both pass and stay distinct after parsing, so a reader
 * can tell a title set to null from one not mentioned.
 */
const SessionUpdate = z.discriminatedUnion("sessionUpdate", [
  z.object({
    sessionUpdate: z.enum(["user_message_chunk", "agent_message_chunk", "agent_thought_chunk"]),
    content: ContentBlock,
  }),
  z.object({ sessionUpdate: z.literal("tool_call"), ...toolCall }),
  z.object({ sessionUpdate: z.literal("tool_call_update"), ...toolCall, rawOutput: z.unknown().optional() }),
  z.object({
    sessionUpdate: z.literal("plan"),
    entries: z
      .array(z.object({ content: FreeText, priority: FreeText.optional(), status: FreeText.optional() }))
      .max(128),
  }),
  z.object({ sessionUpdate: z.literal("available_commands_update"), availableCommands: AvailableCommands }),
  z.object({ sessionUpdate: z.literal("current_mode_update"), currentModeId: Id }),
  z.object({ sessionUpdate: z.literal("config_option_update"), configOptions: ConfigOptions }),
  z.object({
    sessionUpdate: z.literal("session_info_update"),
    title: FreeText.nullish(),
    updatedAt: FreeText.nullish(),
  }),
  z.object({
    sessionUpdate: z.literal("usage_update"),
    used: z.number().optional(),
    size: z.number().optional(),
  }),
]);

/**
 * May be missing or null, but an empty string is refused.
 */
const Cursor = text(1024).nullish();

/**
 * A new session's result needs its id even when the agent describes no configuration. A permission
 * request keeps its tool call whole, as a record, whereas the tool call updates above drop unknown
 * members. The outcome "selected" needs an option id; "cancelled" does not. The result of loading
 * a session may be null but not undefined.
 */
export const AcpWireMessages = {
  InitializeResult,
  ContentBlock,
  SessionConfiguration,
  NewSessionResult: SessionConfiguration.extend({ sessionId: Id }),
  SetModeRequest: z.object({ sessionId: Id, modeId: Id }),
  SetModelRequest: z.object({ sessionId: Id, modelId: Id }),
  SetConfigOptionRequest: z.object({
    sessionId: Id,
    configId: Id,
    value: ConfigValue,
    type: ConfigType.optional(),
  }),
  SessionView,
  SessionUpdate,
  PromptResult: z.object({
    stopReason: z.enum(["end_turn", "max_tokens", "max_turn_requests", "refusal", "cancelled"]),
  }),
  PermissionRequest: z.object({
    sessionId: Id,
    toolCall: z.record(z.string(), z.unknown()),
    options: z.array(z.object({ optionId: Id, name: text(256, 0).optional(), kind: FreeText.optional() })).max(32),
  }),
  PermissionOutcome: z.discriminatedUnion("outcome", [
    z.object({ outcome: z.literal("cancelled") }),
    z.object({ outcome: z.literal("selected"), optionId: Id }),
  ]),
  SessionListRequest: z.object({ cursor: Cursor, cwd: Cwd.optional() }),
  SessionListResult: z.object({
    sessions: z
      .array(
        z.object({
          sessionId: Id,
          cwd: Cwd.optional(),
          title: FreeText.nullish(),
          updatedAt: FreeText.nullish(),
        }),
      )
      .max(512),
    nextCursor: Cursor,
  }),
  LoadSessionRequest: z.object({
    sessionId: Id,
    cwd: Cwd,
    mcpServers: z.array(z.unknown()).max(64).default([]),
  }),
  LoadSessionResult: z.record(z.string(), z.unknown()).nullable(),
  SessionOnlyRequest: z.object({ sessionId: Id }),
  EmptyRecord,
};
