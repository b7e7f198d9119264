/** A follow-up that waits for the running turn to end. */
export interface QueuedComposerMessage {
  id: string;
  text: string;
  enqueuedAt: number;
}

export type MessageQueue = readonly QueuedComposerMessage[];

export function enqueueComposerMessage(
  queue: MessageQueue,
  text: string,
  now = Date.now(),
  id: string = crypto.randomUUID(),
): MessageQueue {
  // Blank text queues nothing, but the answer is still a new array; the queue passed in stays as
  // it was.
  const trimmed = text.trim();
  return trimmed ? [...queue, { id, text: trimmed, enqueuedAt: now }] : [...queue];
}

/**
 * An id that isn't waiting removes nothing.
 */
export function dismissQueuedMessage(queue: MessageQueue, id: string): MessageQueue {
  return queue.filter((message) => message.id !== id);
}
