const refusals = {
  undefined: "canonical JSON cannot represent undefined",
  function: "canonical JSON cannot represent a function",
  symbol: "canonical JSON cannot represent a symbol",
  bigint: "canonical JSON cannot represent a bigint",
  non_plain_object: "canonical JSON cannot represent Date, Map, Set, Buffer, or class instances",
} as const;

export type CanonicalJsonReason = keyof typeof refusals;

export class CanonicalJsonError extends Error {
  override readonly name = "CanonicalJsonError";
  readonly reason: CanonicalJsonReason;

  constructor(reason: CanonicalJsonReason, message: string) {
    super(message);
    this.reason = reason;
  }
}

function refuse(reason: CanonicalJsonReason): never {
  throw new CanonicalJsonError(reason, refusals[reason]);
}

export function refuseNonJson(value: unknown): void {
  const type = typeof value;
  if (type === "undefined" || type === "function" || type === "symbol" || type === "bigint") refuse(type);
}

/** Records made in another realm (a page's bridge, a worker) have an Object.prototype of their own, so only its shape counts. */
export function isPlainObject(value: unknown): value is Record<string, unknown> {
  if (typeof value !== "object" || value === null || Array.isArray(value)) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === null || Object.getPrototypeOf(prototype) === null;
}

export function compareCodeUnits(a: string, b: string): -1 | 0 | 1 {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}

/** Below U+0300 every text is composed already, and asking costs more than all the rest. */
function composed(text: string): string {
  return /[\u0300-\uffff]/.test(text) ? text.normalize("NFC") : text;
}

export function canonicalValue(value: unknown): unknown {
  refuseNonJson(value);
  if (typeof value === "string") return composed(value);
  if (typeof value !== "object" || value === null) return value;
  // Array.from visits holes too, which are refused like any absent element.
  if (Array.isArray(value)) return Array.from(value, (element) => canonicalValue(element));
  if (!isPlainObject(value)) return refuse("non_plain_object");
  // fromEntries defines members, where an assignment to "__proto__" would lose one.
  return Object.fromEntries(
    Object.keys(value)
      .filter((key) => value[key] !== undefined)
      .sort(compareCodeUnits)
      .map((key) => [key, canonicalValue(value[key])]),
  );
}

/** The one text that every party derives from a value. A value nested too deep for the stack throws a RangeError. */
export function canonicalJson(value: unknown): string {
  return JSON.stringify(canonicalValue(value));
}
