/*
 * Lists the messages that wait, each with the buttons that fit its state. What is being sent and
 * what failed comes from the queue, and the clicks go back to it. While a turn runs, a row offers
 * to send at once if the queue can steer; when none runs, only the failed message offers a retry.
 * A message on its way can't be dismissed.
 */
import { Button } from "../controls/button.tsx";
import type { ComposerQueue } from "./use-message-queue.ts";

export interface QueuedMessagesProps {
  queue: ComposerQueue;
  running: boolean;
  /** A message goes, and its buttons with it. */
  onChosen: () => void;
}

export function QueuedMessages({ queue, running, onChosen }: QueuedMessagesProps) {
  const { waiting, startingId, steeringId, failure, steer } = queue;
  // `onChosen` follows in the same click, without waiting for the send or retry to finish. If
  // `act` throws, it isn't called.
  const choose = (act: () => void) => () => {
    act();
    onChosen();
  };
  // Without messages there is no group at all, rather than an empty one with a label.
  if (waiting.length === 0) return null;
  return (
    // biome-ignore lint/a11y/useSemanticElements: no form stands behind it.
    <div className="composer-queue" role="group" aria-label="Queued messages">
      {waiting.map((message) => {
        const { id, text } = message;
        // The queue holds one failure at a time, so the error and the retry stand only at the
        // message with that id. Without a failure the comparison is with undefined and fails.
        const failed = failure?.id === id;
        return (
          <div key={id} className="composer-queue__row">
            <span className="composer-queue__text" title={text}>
              <span className="composer-queue__mark">Queued: </span>
              {text}
            </span>
            {running && steer && (
              <Button
                size="sm"
                variant="secondary"
                disabled={steeringId !== null}
                onClick={choose(() => steer(message))}
              >
                {steeringId === id ? "Sending…" : "Send now"}
              </Button>
            )}
            {!running && failed && (
              <Button
                size="sm"
                variant="secondary"
                disabled={startingId !== null}
                onClick={choose(() => queue.retry(message))}
              >
                {startingId === id ? "Retrying…" : "Retry"}
              </Button>
            )}
            <Button
              size="sm"
              variant="ghost"
              aria-label="Dismiss queued message"
              disabled={id === startingId || id === steeringId}
              onClick={choose(() => queue.dismiss(id))}
            >
              Dismiss
            </Button>
            {failed && (
              <p className="composer-queue__failure" role="alert">
                Not sent: {failure.error}
              </p>
            )}
          </div>
        );
      })}
    </div>
  );
}
