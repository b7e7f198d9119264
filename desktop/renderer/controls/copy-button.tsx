/*
 * Copies text to the clipboard and shows the outcome on the button, then returns to the idle
 * label. A hidden status region says the same in words, since an `aria-label` built from `what`
 * would hide the changed button text from screen readers.
 */
import { useEffect, useState } from "react";
import { Button, type ButtonProps } from "./button.tsx";

export interface CopyButtonProps extends Omit<ButtonProps, "children" | "onClick"> {
  text: string;
  /** Names the text, where several can be copied. */
  what?: string;
}

const SAID_FOR_MS = 1200;

/** Copies a text and says for a moment whether it worked. */
export function CopyButton({ text, what, ...rest }: CopyButtonProps) {
  const [result, setResult] = useState<{ copied: boolean } | null>(null);
  useEffect(() => {
    if (!result) return;
    const timer = setTimeout(() => setResult(null), SAID_FOR_MS);
    // Each attempt stores a new object, so a repeat restarts the timer: copies at 0 and 1000 ms
    // keep the message until 2200 ms.
    return () => clearTimeout(timer);
  }, [result]);

  const copy = async () => {
    try {
      await navigator.clipboard.writeText(text);
      setResult({ copied: true });
    } catch {
      setResult({ copied: false });
    }
  };
  return (
    <>
      <Button size="sm" variant="ghost" aria-label={what && `Copy ${what}`} onClick={copy} {...rest}>
        {result ? (result.copied ? "Copied" : "Clipboard unavailable") : "Copy"}
      </Button>
      <span className="visually-hidden" role="status">
        {result &&
          (result.copied
            ? `Copied${what ? ` ${what}` : ""}.`
            : "Clipboard unavailable. Select and copy the text yourself.")}
      </span>
    </>
  );
}
