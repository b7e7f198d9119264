import { redact } from "@zova/core/redact";

/** What an agent wrote, before it is kept: without tokens and keys, and never longer than it was. */
export function withoutSecrets<Value>(value: Value): Value {
  const clean = (_: string, part: unknown) => (typeof part === "string" ? redact(part).slice(0, part.length) : part);
  return JSON.parse(JSON.stringify(value), clean);
}
