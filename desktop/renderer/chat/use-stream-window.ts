import { useEffect, useState } from "react";
import { keepUnchanged } from "../keep-unchanged.ts";
import { createStreamWindow, type StreamWindowOptions } from "./stream-window.ts";

/** Holds one stream window for each key; the options are read when the key changes. Showing a page acknowledges it. */
export function useStreamWindow<Item extends { seq: number }, Payload = undefined>(
  key: string,
  options: StreamWindowOptions<Item, Payload>,
) {
  const open = () => {
    const window = createStreamWindow(options);
    return { key, window, view: window.snapshot() };
  };
  const [held, setHeld] = useState(open);
  const current = held.key === key ? held : open();
  if (current !== held) setHeld(current);
  const { window, view } = current;

  useEffect(
    () =>
      window.subscribe((view) =>
        setHeld((held) => {
          // Most reads find nothing new, and then nothing is drawn.
          const next = held.window === window ? keepUnchanged(held.view, view) : held.view;
          return next === held.view ? held : { ...held, view: next };
        }),
      ),
    [window],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: each view that was shown is acknowledged.
  useEffect(() => window.ack(), [window, view]);
  return { window, view };
}
