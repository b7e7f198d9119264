/*
 * Gives the shapes of messages between jobs, with their addresses, channels, acknowledgements,
 * citations and inbox pages. PeerMessageSend holds what a sender may set; PeerMessage is the full
 * message, which adds the ids, the sender, the times and the origin, and PeerInboxPage carries a
 * batch of those. The two message schemas have different bounds and each has a rule across members
 * that the single fields can't express. Channel names pass through one slug pattern, whether they
 * are parsed by the schema or by normalizePeerChannelName.
 */
import { z } from "zod";
import { addIssue, OffsetTimestamp, trimmedText } from "../base/forms.ts";
import { CrewRole } from "../roles/crew-role.ts";

export const PeerId = trimmedText(128);

/**
 * One leading letter or digit and up to 47 more characters make 48, the same cap as
 * PeerChannelName has.
 */
const channelSlug = /^[a-z0-9][a-z0-9_-]{0,47}$/;

/**
 * Lowercasing has to come before the pattern, which knows no capitals: " Design-2 " becomes
 * "design-2" and passes. In the other order it would be refused.
 */
export const PeerChannelName = trimmedText(48)
  .toLowerCase()
  .regex(
    channelSlug,
    "a channel name is a slug: lowercase letters, digits, '-' or '_', starting with a letter or digit",
  );

/**
 * Does the same trimming and lowercasing as PeerChannelName but answers null instead of raising an
 * issue. Keep the two in step, or a name found by one may be refused by the other.
 */
export function normalizePeerChannelName(text: string): string | null {
  const name = text.trim().toLowerCase();
  return channelSlug.test(name) ? name : null;
}

export const PeerMessageKind = z.enum([
  "finding",
  "question",
  "answer",
  "review_request",
  "review_verdict",
  "constraint",
  "status",
  "blocked",
]);
export type PeerMessageKind = z.infer<typeof PeerMessageKind>;

/**
 * `kind` picks the one member that is checked. The external address is strict, so a stray key
 * there is refused, while the other addresses drop it.
 */
export const PeerAddress = z.discriminatedUnion("kind", [
  z.object({ kind: z.literal("job"), jobId: PeerId }),
  z.object({ kind: z.literal("role"), role: CrewRole }),
  z.object({ kind: z.literal("crew") }),
  z.object({ kind: z.literal("broadcast") }),
  z.object({ kind: z.literal("channel"), channel: PeerChannelName }),
  z.strictObject({ kind: z.literal("external"), peer: PeerChannelName }),
]);
export type PeerAddress = z.infer<typeof PeerAddress>;

const referenceList = (max: number) => z.array(z.string().min(1).max(max)).max(20).default([]);

/**
 * `prefault` feeds the empty object through the parse, so a message without refs gets all three
 * empty lists. With `default`, Zod 4 would hand back the bare object and the lists would be
 * undefined.
 */
export const PeerRefs = z
  .object({ files: referenceList(260), symbols: referenceList(200), noteIds: referenceList(128) })
  .prefault({});
export type PeerRefs = z.infer<typeof PeerRefs>;

/** What a job sends. Who sends it comes from the caller's credential, never from the message. */
export const PeerMessageSend = z
  .strictObject({
    to: PeerAddress,
    kind: PeerMessageKind,
    subject: trimmedText(120),
    body: trimmedText(2000),
    refs: PeerRefs,
    replyTo: PeerId.optional(),
    ttlMs: z.int().min(1000).max(86_400_000).optional(),
    ackRequested: z.boolean().optional(),
  })
  .superRefine((message, context) => {
    // A job can answer an external peer but can't open an exchange with one. The rule spans two
    // members, so it stands on the whole object.
    if (message.to.kind === "external" && !message.replyTo) {
      addIssue(context, ["replyTo"], "an external address requires replyTo");
    }
  });
export type PeerMessageSend = z.infer<typeof PeerMessageSend>;

export const PeerOriginClass = z.enum(["crew", "external"]);
export type PeerOriginClass = z.infer<typeof PeerOriginClass>;

/**
 * The body may be 10,000 characters here against 2000 in PeerMessageSend, so a message can hold
 * more than a job may send. bodyOriginalLength isn't required when bodyTruncated is true, so
 * readers must cope without it.
 */
export const PeerMessage = z
  .strictObject({
    version: z.literal(1),
    id: PeerId,
    chatId: PeerId,
    missionId: PeerId,
    fromJobId: PeerId,
    fromRole: z.union([CrewRole, z.literal("external")]),
    fromVendor: z.string().min(1).max(64),
    fromName: z.string().min(1).max(64).optional(),
    to: PeerAddress,
    kind: PeerMessageKind,
    subject: z.string().min(1).max(120),
    body: z.string().min(1).max(10_000),
    bodyTruncated: z.boolean().default(false),
    bodyOriginalLength: z.int().positive().optional(),
    refs: PeerRefs,
    memoryNoteId: PeerId.optional(),
    replyTo: PeerId.optional(),
    createdAt: OffsetTimestamp,
    readAt: OffsetTimestamp.optional(),
    channelId: PeerId.optional(),
    expiresAt: OffsetTimestamp.optional(),
    ackRequested: z.boolean().optional(),
    originClass: PeerOriginClass.default("crew"),
    externalPeerId: PeerId.nullish(),
    externalTaskId: PeerId.nullish(),
  })
  .superRefine((message, context) => {
    // Both or neither. Defaults are filled in before this runs, so a message with fromRole
    // "external" and no originClass counts as "crew" and is refused.
    if ((message.fromRole === "external") !== (message.originClass === "external")) {
      addIssue(context, ["originClass"], 'fromRole "external" and originClass "external" must appear together');
    }
  });
export type PeerMessage = z.infer<typeof PeerMessage>;

export const PeerChannel = z.strictObject({
  version: z.literal(1),
  id: PeerId,
  chatId: PeerId,
  missionId: PeerId,
  name: PeerChannelName,
  createdByJobId: PeerId,
  createdByRole: CrewRole,
  createdAt: OffsetTimestamp,
  closedAt: OffsetTimestamp.optional(),
});
export type PeerChannel = z.infer<typeof PeerChannel>;

export const PeerChannelCreate = z.strictObject({ name: PeerChannelName });
export type PeerChannelCreate = z.infer<typeof PeerChannelCreate>;

export const PeerChannelListing = z.object({ channels: z.array(PeerChannel).max(32) });
export type PeerChannelListing = z.infer<typeof PeerChannelListing>;

export const PeerAckOutcome = z.enum(["received", "handled", "declined"]);
export type PeerAckOutcome = z.infer<typeof PeerAckOutcome>;

export const PeerAck = z.strictObject({
  version: z.literal(1),
  id: PeerId,
  messageId: PeerId,
  chatId: PeerId,
  jobId: PeerId,
  outcome: PeerAckOutcome,
  ackedAt: OffsetTimestamp,
});
export type PeerAck = z.infer<typeof PeerAck>;

/**
 * An empty object is a complete request and means "received"; unknown keys are still refused.
 */
export const PeerAckRequest = z.strictObject({ outcome: PeerAckOutcome.default("received") });
export type PeerAckRequest = z.infer<typeof PeerAckRequest>;

export const PeerAckReply = z.object({
  ack: PeerAck,
  /** The acknowledgement repeats an earlier one. */
  duplicate: z.boolean(),
});
export type PeerAckReply = z.infer<typeof PeerAckReply>;

/**
 * `recipients` isn't compared with the number of acks, nor held to 32 as the list is.
 */
export const PeerAckListing = z.object({
  messageId: PeerId,
  acks: z.array(PeerAck).max(32),
  recipients: z.int().min(0),
});
export type PeerAckListing = z.infer<typeof PeerAckListing>;

/** What came of telling the recipients about a new message. */
export const PeerDeliveryNotice = z.object({
  attempted: z.boolean(),
  outcome: z.enum(["not_attempted", "notified", "failed"]),
  recipients: z.int().min(0).max(32),
  reason: z.string().min(1).max(120).optional(),
});
export type PeerDeliveryNotice = z.infer<typeof PeerDeliveryNotice>;

export const PeerCitation = z.strictObject({ noteId: PeerId, offered: z.boolean() });
export type PeerCitation = z.infer<typeof PeerCitation>;

/**
 * Twenty, the same bound as the noteIds list in PeerRefs.
 */
export const PeerCitations = z.array(PeerCitation).max(20);

export const PeerCitationAudit = z.strictObject({ messageId: PeerId, citations: PeerCitations });
export type PeerCitationAudit = z.infer<typeof PeerCitationAudit>;

/**
 * `unread` has no upper bound and isn't the length of `messages`: a page of 25 may report 40
 * unread. A 26th message makes the whole page fail.
 */
export const PeerInboxPage = z.object({
  messages: z.array(PeerMessage).max(25),
  unread: z.int().min(0),
  /** The page does not hold every matching message. */
  truncated: z.boolean().default(false),
  citationAudits: z.array(PeerCitationAudit).max(64).optional(),
  peek: z.boolean().optional(),
});
export type PeerInboxPage = z.infer<typeof PeerInboxPage>;
