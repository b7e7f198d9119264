/*
 * Holds the rules that external and terminal adapters share: the form of a slug, the test for a
 * prefixed id, the variables neither may set, and a builder that wraps an entry schema into a
 * versioned manifest.
 */
import { z } from "zod";
import { addIssue } from "../base/forms.ts";

// What the two kinds of adapter manifests have in common.

export const AdapterSlug = z.string().regex(/^[a-z0-9][a-z0-9-]{0,63}$/);

/**
 * Cuts the prefix off before testing the slug, so its length does not count. "term:" alone leaves
 * an empty string, which the slug form refuses.
 */
export function isAdapterId(prefix: string, value: unknown): value is string {
  return (
    typeof value === "string" && value.startsWith(prefix) && AdapterSlug.safeParse(value.slice(prefix.length)).success
  );
}

/** Variables that decide which code a process runs. */
export const processControlKeys: readonly string[] = [
  "PATH",
  "PATHEXT",
  "LD_PRELOAD",
  "LD_LIBRARY_PATH",
  "DYLD_INSERT_LIBRARIES",
  "DYLD_LIBRARY_PATH",
  "NODE_OPTIONS",
  "NODE_PATH",
  "PYTHONPATH",
  "PERL5LIB",
  "RUBYLIB",
  "IFS",
  "SHELLOPTS",
  "BASH_ENV",
  "ENV",
  "CDPATH",
];

/** Entries by their slugs. */
export function adapterManifest<Entry extends z.ZodType<{ slug: string }>>(entry: Entry, max: number, tooMany: string) {
  return z
    .strictObject({
      version: z.int().min(1),
      entries: z.record(AdapterSlug, entry).refine((entries) => Object.keys(entries).length <= max, tooMany),
    })
    .superRefine(({ entries }, context) => {
      for (const [key, { slug }] of Object.entries(entries)) {
        // Record keys are unique, so this equality makes the slugs unique too.
        if (slug !== key) addIssue(context, ["entries", key, "slug"], "entry slug must match its record key");
      }
    });
}
