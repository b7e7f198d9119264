/*
 * Gives the SHA-256 of a text as 64 lowercase hex digits.
 */
import { createHash } from "node:crypto";

export function digestOf(text: string): string {
  return createHash("sha256").update(text).digest("hex");
}
