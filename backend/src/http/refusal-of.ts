/*
 * Turns whatever was thrown into the Refusal that is sent to the caller. Deliberate refusals pass
 * unchanged, failed writes can be tried again, and errors without a status count as 500.
 */
import { describeError, log } from "../log.ts";
import { endIfDamaged } from "../storage/damage.ts";
import { Refusal } from "./refusal.ts";

/** What the caller gets for an error. The cause of our own faults stays in the log. */
export function refusalOf(error: unknown): Refusal {
  if (error instanceof Refusal) return error;
  endIfDamaged(error);
  const { code = "", statusCode = 500 } = error as { code?: string; statusCode?: number };
  // The prefix also covers SQLite's extended codes, such as SQLITE_IOERR_WRITE.
  if (code === "SQLITE_FULL" || code.startsWith("SQLITE_IOERR")) {
    log("error", `The database could not be written: ${describeError(error)}`);
    return new Refusal(503, "storage.full", "ZOVA can't save: the disk is full or can't be written.", {
      retryable: true,
    });
  }
  if (statusCode === 413) return new Refusal(413, "request.too_large", "This request is too large.");
  // Fastify's own errors, such as the one for malformed JSON, keep their status and message.
  if (statusCode < 500) return new Refusal(statusCode, "request.invalid", (error as Error).message);
  log("error", describeError(error));
  return new Refusal(500, "internal", "ZOVA's local service made an error. Its log has the cause.");
}
