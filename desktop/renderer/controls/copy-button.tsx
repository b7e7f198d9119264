import { useEffect, useState } from "react";
import { Button, type ButtonProps } from "./button.tsx";

export interface CopyButtonProps extends Omit<ButtonProps, "children" | "onClick"> {
  text: string;
}

const SAID_FOR_MS = 1200;

/** Copies a text and says for a moment whether it worked. */
export function CopyButton({ text, ...rest }: CopyButtonProps) {
  const [result, setResult] = useState<{ said: string } | null>(null);
  useEffect(() => {
    if (!result) return;
    const timer = setTimeout(() => setResult(null), SAID_FOR_MS);
    return () => clearTimeout(timer);
  }, [result]);

  const copy = async () => {
    try {
      await navigator.clipboard.writeText(text);
      setResult({ said: "Copied" });
    } catch {
      setResult({ said: "Clipboard unavailable" });
    }
  };
  return (
    <Button size="sm" variant="ghost" onClick={copy} {...rest}>
      {result?.said ?? "Copy"}
      <span className="visually-hidden" role="status">
        {result?.said}
      </span>
    </Button>
  );
}
