/*
 * Answers the operations with which agents of one chat talk to each other, claim what they edit
 * and share findings. Most calls first turn the principal into a crew member, which refuses an
 * agent without a chat; getCoordination and listPeerMessages work from their input alone. Changes
 * run in store.write or through once. A finding is the one operation that touches two stores of
 * knowledge: it becomes a memory note and a message that points to it.
 */
import type { peerOperations } from "@zova/client/operations/peers";
import { parseClaimCoordinate } from "@zova/contracts/peer/coordinate";
import type { Call, Handlers } from "../http/call.ts";
import { once } from "../http/once.ts";
import { addNote } from "../memory/notes.ts";
import { ackMessage } from "./acks.ts";
import { listChannels, openChannel } from "./channels.ts";
import { claim, releaseClaims } from "./claims.ts";
import { getCoordination } from "./coordination.ts";
import { callingMember } from "./crew-member.ts";
import { listMessages, readInbox, sendMessage } from "./messages.ts";
import { waitForPeer } from "./wait-for-peer.ts";

export const peerHandlers: Handlers<keyof typeof peerOperations> = {
  getCoordination: ({ store, input }) => ({ snapshot: getCoordination(store, input.chatId, input.missionId) }),
  listPeerMessages: ({ store, input }) => ({ messages: listMessages(store, input) }),
  sendPeerMessage: (call) =>
    once(call, () => {
      // The requestId belongs to the call, not to the message, so it is taken off before sending.
      const { requestId, ...message } = call.input;
      return sendMessage(call.store, callingMember(call.store, call.principal), message);
    }),
  // Reading the inbox goes through once like sending does, with peek handed on to readInbox.
  readPeerInbox: (call) =>
    once(call, () => readInbox(call.store, callingMember(call.store, call.principal).id, call.input.peek)),
  ackPeerMessage: ({ store, input, principal }) =>
    store.write(() => ackMessage(store, callingMember(store, principal), input.messageId, input.outcome)),
  openPeerChannel: ({ store, input, principal }) => ({
    channel: store.write(() => openChannel(store, callingMember(store, principal), input.name)),
  }),
  listPeerChannels: ({ store, principal }) => ({
    channels: listChannels(store, callingMember(store, principal).chatId),
  }),
  waitForPeer: async ({ store, input: { condition, waitMs }, principal, signal }) => ({
    met: await waitForPeer(store, callingMember(store, principal), condition, { waitMs, signal }),
  }),
  claimCoordinates: ({ store, input, principal }) =>
    store.write(() => claim(store, callingMember(store, principal), input.coordinates, input.intent)),
  // The id comes from the caller, so an agent can release only its own claims. Without coordinates
  // it gives up all of them.
  releaseCoordinates: ({ store, input, principal }) => ({
    released: store.write(() => releaseClaims(store, callingMember(store, principal).id, input.coordinates)),
  }),
  publishFinding: (call) => once(call, () => publishFinding(call)),
};

/**
 * The note has to be added first, because the message carries its id. The sender's job supplies
 * the task, chat and workspace, and trust is fixed at medium.
 */
function publishFinding({ store, input, principal }: Call<"publishFinding">) {
  const member = callingMember(store, principal);
  const { kind, coordinates, to, subject, body, outcome, contradictsNoteId } = input;
  const text = outcome ? `${input.text}\n\nOutcome: ${outcome}` : input.text;
  // A coordinate that can't be parsed keeps just its text, and having no file it ends up among the
  // topics.
  const forms = coordinates.map((coordinate) => ({ coordinate, ...parseClaimCoordinate(coordinate) }));
  // One coordinate can land in two lists: a symbol with a file gives its file to modules and
  // itself to symbols. The Set keeps a file once when several symbols share it. The empty arrays
  // vanish in flatMap.
  const note = addNote(store, {
    kind,
    text,
    trust: "medium",
    createdBy: member.vendor,
    taskId: member.taskId,
    chatId: member.chatId,
    workspacePath: member.workspacePath,
    modules: [...new Set(forms.flatMap(({ file }) => file ?? []))],
    symbols: forms.flatMap((form) => (form.kind === "symbol" ? form.coordinate : [])),
    topics: forms.flatMap((form) => (form.file ? [] : form.coordinate)),
  });
  // The note keeps all files and symbols; the message names at most 20 of each. A contradicted
  // note is listed after the new one.
  const refs = {
    files: note.modules.slice(0, 20),
    symbols: note.symbols.slice(0, 20),
    noteIds: [note.id, contradictsNoteId ?? []].flat(),
  };
  // Without a body of its own, the message shows the first 2000 characters of the text. The
  // outcome stands at the end of that text, so a long finding may lose it here, while the note is
  // given the whole text.
  const finding = { to, kind: "finding", subject, body: body ?? text.slice(0, 2000), refs } as const;
  const { message } = sendMessage(store, member, finding, note.id);
  return { noteId: note.id, messageId: message.id, ...(contradictsNoteId !== undefined && { contradictsNoteId }) };
}
