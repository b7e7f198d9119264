import { useState } from "react";
import { reasonOf } from "./reason-of.ts";

/** Something that the operator asks for and that may fail: whether it is under way, and why the last try failed. */
export function useAttempt(fallback: string) {
  const [busy, setBusy] = useState(false);
  const [fault, setFault] = useState<string | null>(null);
  const run = async (change: () => Promise<unknown>) => {
    setBusy(true);
    setFault(null);
    try {
      await change();
    } catch (error) {
      setFault(reasonOf(error, fallback));
    }
    setBusy(false);
  };
  return { busy, fault, run };
}
