import { useEffect, useRef, useState } from "react";
import { reasonOf } from "../reason-of.ts";
import { dismissQueuedMessage, enqueueComposerMessage, type QueuedComposerMessage } from "./message-queue.ts";

/** Answers false when the message wasn't taken, and may fail. */
export type SendMessage = (text: string) => unknown;

export interface QueueSenders {
  running: boolean;
  /** Nothing may start a turn now. */
  blocked: boolean;
  /** Starts a turn, and answers at its end. */
  onSend: SendMessage;
  /** Speaks into the running turn. */
  onSteerNow?: SendMessage;
}

interface Failure {
  id: string;
  error: string;
  /** No turn came of it: only the operator tries it again. */
  asTurn: boolean;
}

/** Follow-ups that wait for the turn's end, when the first of them starts the next turn. */
export function useMessageQueue({ running, blocked, onSend, onSteerNow }: QueueSenders) {
  const [queue, setQueue] = useState<readonly QueuedComposerMessage[]>([]);
  const [startingId, setStartingId] = useState<string | null>(null);
  const [steeringId, setSteeringId] = useState<string | null>(null);
  const [failure, setFailure] = useState<Failure | null>(null);
  const [nextIsDue, setNextIsDue] = useState(false);

  // A command, such as "/model", is taken without a turn that could end.
  const turnRan = useRef(false);
  useEffect(() => {
    turnRan.current ||= running;
  });

  const deliver = async ({ id, text }: QueuedComposerMessage, send: SendMessage, asTurn: boolean) => {
    const setUnderway = asTurn ? setStartingId : setSteeringId;
    setUnderway(id);
    setFailure(null);
    if (asTurn) turnRan.current = false;
    try {
      if ((await send(text)) === false) throw new Error("ZOVA did not accept the message.");
      setQueue((queue) => dismissQueuedMessage(queue, id));
      if (asTurn && !turnRan.current) setNextIsDue(true);
    } catch (error) {
      setFailure({ id, error: reasonOf(error, "Message delivery failed."), asTurn });
    }
    setUnderway(null);
  };

  const [next] = queue;
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is due waits only for deliveries under way.
  useEffect(() => {
    if (!nextIsDue || startingId || steeringId) return;
    setNextIsDue(false);
    const failed = failure?.asTurn && failure.id === next?.id;
    if (next && !failed && !running && !blocked) void deliver(next, onSend, true);
  }, [nextIsDue, startingId, steeringId]);

  return {
    /** Once its turn runs, a message stands in the conversation. */
    waiting: queue.filter(({ id }) => !(running && id === startingId)),
    startingId,
    steeringId,
    failure,
    add: (text: string) => setQueue((queue) => enqueueComposerMessage(queue, text)),
    dismiss: (id: string) => setQueue((queue) => dismissQueuedMessage(queue, id)),
    retry: (message: QueuedComposerMessage) => void deliver(message, onSend, true),
    steer: onSteerNow && ((message: QueuedComposerMessage) => void deliver(message, onSteerNow, false)),
    turnOver: () => setNextIsDue(true),
  };
}

export type ComposerQueue = ReturnType<typeof useMessageQueue>;
