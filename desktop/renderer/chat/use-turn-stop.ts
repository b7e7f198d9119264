import { useLayoutEffect, useRef, useState } from "react";

/** The way to stop the running turn, as long as there is one. */
export function useTurnStop(running: boolean, onStopTurn: (() => boolean | Promise<boolean>) | undefined) {
  const [requested, setRequested] = useState(false);
  if (requested && !running) setRequested(false);
  const canStop = running && onStopTurn !== undefined;

  const requestStop = async () => {
    if (!onStopTurn || requested) return;
    setRequested(true);
    try {
      if ((await onStopTurn()) === false) setRequested(false);
    } catch {
      setRequested(false);
    }
  };

  // The send button that had the focus gives way to the stop button.
  const stopButton = useRef<HTMLButtonElement>(null);
  const wantsFocus = useRef(false);
  useLayoutEffect(() => {
    if (!canStop || !wantsFocus.current) return;
    wantsFocus.current = false;
    stopButton.current?.focus();
  }, [canStop]);

  const focusStop = () => {
    wantsFocus.current = true;
  };
  return { canStop, stopping: requested && running, requestStop: () => void requestStop(), stopButton, focusStop };
}
