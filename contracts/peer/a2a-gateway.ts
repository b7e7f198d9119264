/*
 * Sets the bounds of what passes between an outside peer and the gateway, from ids and messages to
 * tasks, refusals and JSON-RPC frames. A request first has a bare card call completed, then meets
 * the general envelope, and then the schema of its method. Inbound messages carry one text and at
 * most one block of metadata; answers come back as a task or a card in a result, or as a refusal
 * inside an error. The objects are strict, so an unknown key is refused and not dropped.
 */
import { z } from "zod";
import { isPlainObject } from "../base/canonical-json.ts";
import { addIssue, hasControlCharacter, OffsetTimestamp, trimmedText } from "../base/forms.ts";
import { a2aRefusalCodes } from "../refusals/rules.ts";
import { PeerMessageKind } from "./message.ts";

// The gateway speaks the Agent2Agent protocol 1.0 over JSON-RPC 2.0. It is pull-only: a peer sends a message, gets a
// task, and reads or cancels it.

const MAX_PARAMS = 8;
/**
 * Bounds both the history in a task and the length a peer may ask for, so a valid request cannot
 * ask for more than a task can hold.
 */
const MAX_HISTORY = 25;

const cardMethods = ["GetExtendedAgentCard"] as const;
/**
 * Two spellings of one operation. The request schema accepts either with the same params, so code
 * that dispatches on the method has to handle both.
 */
const sendMethods = ["SendMessage", "message/send"] as const;
const getTaskMethods = ["GetTask", "tasks/get"] as const;
const cancelTaskMethods = ["CancelTask", "tasks/cancel"] as const;

export const a2aSupportedMethods = [...cardMethods, ...sendMethods, ...getTaskMethods, ...cancelTaskMethods] as const;

/**
 * These names are known but not served, which lets them be told apart from a misspelt method. None
 * of them is in the supported list, and the card below denies streaming and push notifications to
 * match.
 */
export const a2aRefusedMethods = [
  "SendStreamingMessage",
  "message/stream",
  "SubscribeToTask",
  "tasks/resubscribe",
  "ListTasks",
  "CreateTaskPushNotificationConfig",
  "GetTaskPushNotificationConfig",
  "ListTaskPushNotificationConfig",
  "DeleteTaskPushNotificationConfig",
  "agent/getAuthenticatedExtendedCard",
] as const;

/** The kinds of message that an outside peer may send. */
export const a2aInboundKinds = ["question", "answer", "status"] as const satisfies readonly PeerMessageKind[];

/**
 * No prefix is the beginning of another: a2a_ and a2ap_ already differ in their fourth character.
 * A test with startsWith therefore cannot confuse the namespaces.
 */
const TOKEN_PREFIX = "a2a_";
const PEER_PREFIX = "a2ap_";
const TASK_PREFIX = "a2at_";
/**
 * A peer's message id may not begin with any of these, so it cannot look like a token, peer id or
 * task id of the gateway.
 */
const reservedPrefixes = [TOKEN_PREFIX, PEER_PREFIX, TASK_PREFIX, "a2ar_"];

/**
 * The prefix goes into the pattern unescaped and must not contain characters with a meaning in
 * regular expressions. After it come one letter or digit and 7 to 122 further characters. For the
 * five characters of a2ap_ that makes 13 to 128 in total, which agrees with the length limits; a
 * longer prefix would reach the limit of 128 first.
 */
export function namespacedIdSchema(prefix: string) {
  return z
    .string()
    .min(prefix.length + 8)
    .max(128)
    .regex(new RegExp(`^${prefix}[A-Za-z0-9][A-Za-z0-9_-]{7,122}$`), `id must use the ${prefix} namespace`);
}

export const A2aPeerId = namespacedIdSchema(PEER_PREFIX);
export const A2aTaskId = namespacedIdSchema(TASK_PREFIX);

/** The bearer token that a peer presents. Only its digest is stored. */
export const A2aPeerToken = z
  .string()
  .regex(new RegExp(`^${TOKEN_PREFIX}[A-Za-z0-9_-]{43}$`), "external A2A tokens are a2a_ plus 256 bits of base64url");

/** The peer's own name for a message, by which a retry is recognised. */
export const A2aClientMessageId = trimmedText(128)
  .refine((id) => !/\s/.test(id) && !hasControlCharacter(id), "messageId is one opaque token")
  .refine((id) => !reservedPrefixes.some((prefix) => id.startsWith(prefix)), "messageId uses a ZOVA-reserved prefix");

/**
 * The argument limits the length of each reference, not their number, which is fixed at 20.
 */
const referenceList = (max: number) => z.array(z.string().min(1).max(max)).max(20).optional();

export const A2aZovaMetadata = z.strictObject({
  zova: z.strictObject({
    kind: trimmedText(32).optional(),
    subject: trimmedText(120).optional(),
    refs: z
      .strictObject({ files: referenceList(260), symbols: referenceList(200), noteIds: referenceList(128) })
      .optional(),
  }),
});
export type A2aZovaMetadata = z.infer<typeof A2aZovaMetadata>;

const MessageText = trimmedText(2000);
/**
 * Strictness keeps the two kinds of part apart: an object with both text and data matches neither,
 * so the presence of text is enough to tell them apart later.
 */
const InboundTextPart = z.strictObject({ text: MessageText, mediaType: z.literal("text/plain").optional() });
const InboundDataPart = z.strictObject({ data: A2aZovaMetadata });

/**
 * Extensions may be sent only as an empty list, so a peer that relies on one is refused instead of
 * being misunderstood. The refinement covers what the array limits cannot, namely which kinds of
 * part are combined.
 */
export const A2aInboundMessage = z
  .strictObject({
    role: z.enum(["ROLE_USER", "user"]),
    messageId: A2aClientMessageId,
    contextId: trimmedText(128).optional(),
    taskId: A2aTaskId.optional(),
    parts: z
      .array(z.union([InboundTextPart, InboundDataPart]))
      .min(1)
      .max(2),
    extensions: z.array(z.unknown()).max(0).optional(),
    metadata: A2aZovaMetadata.optional(),
  })
  .superRefine(({ parts, metadata }, context) => {
    const textParts = parts.filter((part) => "text" in part).length;
    // Parts that are not text are data parts, and the metadata field counts as one more. A text
    // and a data part together with metadata give 2 - 1 + 1 = 2, which is refused below; a lone
    // text gives 0 and passes.
    const metadataCount = parts.length - textParts + (metadata ? 1 : 0);
    // Two texts fail here with a metadata count of 0, while two data parts fail both this rule and
    // the next.
    if (textParts !== 1) addIssue(context, ["parts"], "exactly one text part is required");
    if (metadataCount > 1) {
      addIssue(context, ["parts"], "ZOVA metadata may appear once, as metadata or one data part");
    }
  });
export type A2aInboundMessage = z.infer<typeof A2aInboundMessage>;

/** An answer of the crew, as a task's history shows it. */
export const A2aAgentMessage = z.strictObject({
  messageId: z.string().min(1).max(128),
  role: z.literal("ROLE_AGENT"),
  parts: z.array(z.strictObject({ text: MessageText })).length(1),
  metadata: z.strictObject({
    zova: z.strictObject({
      kind: PeerMessageKind,
      subject: z.string().min(1).max(120),
      replyTo: z.string().min(1).max(128).optional(),
    }),
  }),
  timestamp: OffsetTimestamp,
});
export type A2aAgentMessage = z.infer<typeof A2aAgentMessage>;

export const A2aTaskState = z.enum([
  "TASK_STATE_SUBMITTED",
  "TASK_STATE_WORKING",
  "TASK_STATE_COMPLETED",
  "TASK_STATE_CANCELED",
]);
export type A2aTaskState = z.infer<typeof A2aTaskState>;

/**
 * The history holds answers of the crew only, at most 25 of them. The truncated flag is required,
 * so a shortened history has to be declared.
 */
export const A2aTask = z.strictObject({
  id: A2aTaskId,
  contextId: z.string().min(1).max(128),
  status: z.strictObject({ state: A2aTaskState }),
  history: z.array(A2aAgentMessage).max(MAX_HISTORY),
  truncated: z.boolean(),
});
export type A2aTask = z.infer<typeof A2aTask>;

/**
 * Nearly everything is a literal, so the card cannot promise an ability that the gateway lacks.
 * What may vary is the interface address and the description of the single skill.
 */
export const A2aAgentCard = z.strictObject({
  name: z.literal("ZOVA A2A gateway"),
  supportedInterfaces: z
    .array(
      z.strictObject({
        url: z.url().max(2048),
        protocolBinding: z.literal("JSONRPC"),
        protocolVersion: z.literal("1.0"),
      }),
    )
    .length(1),
  capabilities: z.strictObject({
    streaming: z.literal(false),
    pushNotifications: z.literal(false),
    extendedAgentCard: z.literal(true),
  }),
  securitySchemes: z.strictObject({
    bearer: z.strictObject({ type: z.literal("http"), scheme: z.literal("bearer") }),
  }),
  skills: z
    .array(
      z.strictObject({
        id: z.literal("scoped-peer-message"),
        name: z.literal("Scoped peer message"),
        description: z.string().min(1).max(512),
      }),
    )
    .length(1),
});
export type A2aAgentCard = z.infer<typeof A2aAgentCard>;

const ActionText = z.string().min(1).max(256);

/** A refusal record, bounded for a reader outside the crew. */
export const A2aRefusal = z.strictObject({
  rule: z.enum(a2aRefusalCodes),
  summary: z.string().min(1).max(256),
  evidence: z
    .array(
      z.strictObject({
        label: z.string().min(1).max(64),
        value: z.union([z.string().max(512), z.number(), z.boolean()]),
      }),
    )
    .max(16),
  nextAction: z
    .discriminatedUnion("kind", [
      z.strictObject({ kind: z.literal("none"), because: ActionText }),
      z.strictObject({ kind: z.literal("operator"), action: ActionText }),
      z.strictObject({ kind: z.literal("command"), command: ActionText, action: ActionText }),
      z.strictObject({ kind: z.literal("retry"), after: ActionText }),
    ])
    .optional(),
  surface: z.string().min(1).max(128),
  disclosure: z.enum(["full", "withheld"]),
});
export type A2aRefusal = z.infer<typeof A2aRefusal>;

/** Known peer and message id with another digest: the retry is refused as a conflict. */
export const A2aReplayRecord = z.strictObject({
  peerId: A2aPeerId,
  clientMessageId: A2aClientMessageId,
  requestDigest: z.string().regex(/^[a-f0-9]{64}$/, "request digest must be lowercase sha256"),
});
export type A2aReplayRecord = z.infer<typeof A2aReplayRecord>;

/**
 * A request needs an id, either a nonempty string or an integer. A JSON-RPC notification, which
 * has none, is therefore refused.
 */
export const A2aRequestId = z.union([z.string().min(1).max(128), z.int()]);
export type A2aRequestId = z.infer<typeof A2aRequestId>;

/**
 * Spread into requests and responses alike; a schema that needs another rule for the id must state
 * it after the spread.
 */
const jsonRpc = { jsonrpc: z.literal("2.0"), id: A2aRequestId };

/** The bounds of any request, checked before its method is looked at. */
export const A2aRequestEnvelope = z.strictObject({
  ...jsonRpc,
  method: z.string().min(1).max(96),
  params: z
    .record(z.string(), z.unknown())
    .refine((params) => Object.keys(params).length <= MAX_PARAMS, `params may contain at most ${MAX_PARAMS} members`),
});
export type A2aRequestEnvelope = z.infer<typeof A2aRequestEnvelope>;

/**
 * The empty strict object refuses any member, and it also refuses missing params. That is why a
 * bare card call has to be completed first.
 */
export const A2aCardRequest = z.strictObject({ ...jsonRpc, method: z.enum(cardMethods), params: z.strictObject({}) });
export type A2aCardRequest = z.infer<typeof A2aCardRequest>;

export const A2aSendRequest = z.strictObject({
  ...jsonRpc,
  method: z.enum(sendMethods),
  params: z.strictObject({ message: A2aInboundMessage }),
});
export type A2aSendRequest = z.infer<typeof A2aSendRequest>;

/**
 * Zero is a valid length and 26 is refused. The length may be left out, and no default is filled
 * in here.
 */
export const A2aGetTaskRequest = z.strictObject({
  ...jsonRpc,
  method: z.enum(getTaskMethods),
  params: z.strictObject({ id: A2aTaskId, historyLength: z.int().min(0).max(MAX_HISTORY).optional() }),
});
export type A2aGetTaskRequest = z.infer<typeof A2aGetTaskRequest>;

export const A2aCancelTaskRequest = z.strictObject({
  ...jsonRpc,
  method: z.enum(cancelTaskMethods),
  params: z.strictObject({ id: A2aTaskId }),
});
export type A2aCancelTaskRequest = z.infer<typeof A2aCancelTaskRequest>;

/** Peers may leave out the params of the one method that takes none. Apply it before any request is parsed. */
export function normalizeNoArgumentCardParams(request: unknown): unknown {
  // Only missing or undefined params count as left out. A null stays as it is and is refused by
  // the schemas later.
  const isBareCardRequest = isPlainObject(request) && request.method === cardMethods[0] && request.params === undefined;
  // The completed request is a shallow copy, so the caller's object is unchanged. Anything else
  // passes through as it came, including values that are not objects, and is left for the schemas
  // to judge.
  return isBareCardRequest ? { ...request, params: {} } : request;
}

/**
 * A result is required and an error key is unknown, so one response cannot be success and failure
 * at once.
 */
export const A2aCardResponse = z.strictObject({ ...jsonRpc, result: A2aAgentCard });
export type A2aCardResponse = z.infer<typeof A2aCardResponse>;

export const A2aTaskResponse = z.strictObject({ ...jsonRpc, result: A2aTask });
export type A2aTaskResponse = z.infer<typeof A2aTaskResponse>;

/**
 * The id comes after the spread and so replaces the stricter one. With the order reversed, null
 * would be refused, and JSON-RPC needs null for a request whose id could not be read.
 */
export const A2aErrorResponse = z.strictObject({
  ...jsonRpc,
  id: A2aRequestId.nullable(),
  error: z.strictObject({
    code: z.int(),
    message: z.string().min(1).max(512),
    data: z.strictObject({ refusal: A2aRefusal }),
  }),
});
export type A2aErrorResponse = z.infer<typeof A2aErrorResponse>;
