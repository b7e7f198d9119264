import { BRAIN_EXIT_FAULT } from "@zova/client/exit-codes";
import { describeError, log } from "../log.ts";

/** To write on into a damaged database would lose more: the process ends and leaves the files as they are. */
export function endIfDamaged(error: unknown): void {
  const { code } = error as { code?: unknown };
  if (typeof code !== "string" || !/^SQLITE_(CORRUPT|NOTADB)/.test(code)) return;
  log("fatal", `The database is damaged: ${describeError(error)}`);
  process.exit(BRAIN_EXIT_FAULT);
}
