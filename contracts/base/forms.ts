import { z } from "zod";

// Forms of single fields that many records share.

/** ISO 8601 with "Z" or a numeric offset. */
export const OffsetTimestamp = z.iso.datetime({ offset: true });
/** ISO 8601 that ends in "Z". */
export const UtcTimestamp = z.iso.datetime();

export const BareDigest = z.string().regex(/^[a-f0-9]{64}$/);
export const PrefixedDigest = z.string().regex(/^sha256:[a-f0-9]{64}$/);

/** White space goes first, then 1 to `max` characters must remain. */
export function trimmedText(max: number) {
  return z.string().trim().min(1).max(max);
}

export function hasAsciiControl(text: string): boolean {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for
  return /[\u0000-\u001f\u007f]/.test(text);
}

export function hasControlCharacter(text: string): boolean {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for
  return /[\u0000-\u001f\u007f-\u009f]/.test(text);
}

export function plainText(max: number) {
  return z
    .string()
    .min(1)
    .max(max)
    .refine((text) => !hasControlCharacter(text), "control characters are not allowed");
}

/** At most 2000 bytes of UTF-8, whatever the script. */
export const ByteBoundedSummary = z
  .string()
  .min(1)
  .refine((text) => new TextEncoder().encode(text).length <= 2000, "summary must be at most 2000 bytes of UTF-8");

// The scheme is looked for backwards from "://", which keeps the search linear on long texts.
const credentialShapes = [
  /bearer(?:[\s:._-]|$)/i,
  /[spr]k_(?:test|live)_/i,
  /ghp_|github_pat_/i,
  /api[_-]?key(?:[_-]|$)/i,
  /:\/\/(?<=[a-z][a-z0-9+.-]*:\/\/)/i,
];

/** An identifier whose messages begin with `label`, such as "tenant id". */
export function typedId(label: string, max = 256) {
  return z
    .string()
    .min(1)
    .max(max)
    .regex(/^[A-Za-z0-9][A-Za-z0-9._:@-]*$/, `${label} must use the bounded identifier alphabet`)
    .refine((id) => id === id.trim(), `${label} may not have edge whitespace`)
    .refine((id) => !hasAsciiControl(id), `${label} may not contain control characters`)
    .refine(
      (id) => !credentialShapes.some((shape) => shape.test(id)),
      `${label} may not contain a credential-shaped substring`,
    );
}

/** `prefix`, "_" and random characters that nobody reads anything into. */
export function opaqueId(prefix: string, min = 24) {
  return z.string().regex(new RegExp(`^${prefix}_[A-Za-z0-9_-]{${min},96}$`));
}

export function addIssue(context: z.RefinementCtx, path: PropertyKey[], message: string): void {
  context.addIssue({ code: "custom", path, message });
}

export function valuesAreUnique(values: readonly unknown[]): boolean {
  return new Set(values).size === values.length;
}

export function uniqueBoundedArray<Value extends z.ZodType>(value: Value, max: number) {
  return z.array(value).max(max).refine(valuesAreUnique, "values must be unique");
}

/** One issue for each name that repeats an earlier one. */
export function uniqueNames(names: readonly string[], context: z.RefinementCtx, noun: string): void {
  const seen = new Set<string>();
  for (const name of names) {
    if (seen.has(name)) addIssue(context, [], `duplicate ${noun}`);
    seen.add(name);
  }
}

/** A list that was cut at `max` entries and says how many there are in all. */
export function boundedList<Item extends z.ZodType>(item: Item, max: number) {
  return z
    .strictObject({ items: z.array(item).max(max), total: z.int().min(0), truncated: z.boolean() })
    .superRefine(({ items, total, truncated }, context) => {
      if (total < items.length) addIssue(context, ["total"], "total cannot be smaller than the listed items");
      if (truncated !== total > items.length) {
        addIssue(context, ["truncated"], "truncated must equal total > items.length");
      }
    });
}
