import { ClaimCoordinate } from "@zova/contracts/peer/coordinate";
import {
  ClaimIntent,
  ClaimResult,
  CoordinationSnapshot,
  FindingPublication,
  FindingPublicationResult,
} from "@zova/contracts/peer/coordination";
import {
  PeerAckReply,
  PeerAckRequest,
  PeerChannel,
  PeerChannelCreate,
  PeerChannelListing,
  PeerId,
  PeerInboxPage,
  PeerMessage,
  PeerMessageSend,
} from "@zova/contracts/peer/message";
import { PeerWaitCondition } from "@zova/contracts/work/live-agents";
import { z } from "zod";
import { requestId, waitMs } from "./forms.ts";
import { operation } from "./operation.ts";

const coordinates = z.array(ClaimCoordinate).min(1).max(64);

/** How the agents of a chat work beside each other. Who sends and who claims is told by the token alone. */
export const peerOperations = {
  /** A mission that nobody knows has nobody in it. */
  getCoordination: operation({
    method: "GET",
    path: "/api/a2a/coordination",
    access: "either",
    args: [],
    pick: "snapshot",
    input: z.strictObject({ chatId: z.string(), missionId: PeerId }),
    answer: z.strictObject({ snapshot: CoordinationSnapshot }),
  }),
  /** Newest first. */
  listPeerMessages: operation({
    method: "GET",
    path: "/api/a2a/messages",
    access: "either",
    args: [],
    pick: "messages",
    input: z.strictObject({
      chatId: z.string(),
      missionId: PeerId,
      limit: z.int().min(1).max(25).default(25),
    }),
    answer: z.strictObject({ messages: z.array(PeerMessage) }),
  }),
  sendPeerMessage: operation({
    method: "POST",
    path: "/api/a2a/messages",
    access: "agent",
    needs: "job",
    args: [],
    key: "requestId",
    input: PeerMessageSend.safeExtend({ requestId }),
    answer: z.strictObject({
      message: PeerMessage,
      /** How many agents are at work that will find it in their inbox. */
      recipients: z.int().min(0),
    }),
  }),
  /** What the agent hasn't read yet, oldest first. Read with `peek`, it stays unread. */
  readPeerInbox: operation({
    method: "POST",
    path: "/api/a2a/inbox",
    access: "agent",
    needs: "job",
    args: [],
    key: "requestId",
    input: z.strictObject({ peek: z.boolean().default(false), requestId }),
    answer: PeerInboxPage,
  }),
  ackPeerMessage: operation({
    method: "POST",
    path: "/api/a2a/messages/:messageId/acks",
    access: "agent",
    needs: "job",
    args: ["messageId"],
    input: PeerAckRequest.extend({ messageId: z.string() }),
    answer: PeerAckReply,
  }),
  /** Who opens a channel that there is already joins it. */
  openPeerChannel: operation({
    method: "POST",
    path: "/api/a2a/channels",
    access: "agent",
    needs: "job",
    args: ["name"],
    pick: "channel",
    input: PeerChannelCreate,
    answer: z.strictObject({ channel: PeerChannel }),
  }),
  listPeerChannels: operation({
    method: "GET",
    path: "/api/a2a/channels",
    access: "agent",
    needs: "job",
    args: [],
    pick: "channels",
    input: z.strictObject({}),
    answer: PeerChannelListing,
  }),
  waitForPeer: operation({
    method: "POST",
    path: "/api/a2a/wait",
    access: "agent",
    needs: "job",
    args: ["condition"],
    pick: "met",
    input: z.strictObject({ condition: PeerWaitCondition, waitMs }),
    answer: z.strictObject({ met: z.boolean() }),
  }),
  /** For 30 minutes, or until the job ends; claiming again renews. Only two agents that both edit are in conflict. */
  claimCoordinates: operation({
    method: "POST",
    path: "/api/a2a/claims",
    access: "agent",
    needs: "job",
    args: ["coordinates", "intent"],
    input: z.strictObject({ coordinates, intent: ClaimIntent }),
    answer: ClaimResult,
  }),
  /** Without coordinates all claims of the agent go. */
  releaseCoordinates: operation({
    method: "POST",
    path: "/api/a2a/claims/release",
    access: "agent",
    needs: "job",
    args: ["coordinates"],
    pick: "released",
    input: z.strictObject({ coordinates: coordinates.optional() }),
    answer: z.strictObject({ released: z.int().min(0) }),
  }),
  /** Becomes a memory note and a message to the crew. */
  publishFinding: operation({
    method: "POST",
    path: "/api/a2a/findings",
    access: "agent",
    needs: "job",
    args: [],
    key: "requestId",
    input: FindingPublication.extend({ requestId }),
    answer: FindingPublicationResult,
  }),
};
