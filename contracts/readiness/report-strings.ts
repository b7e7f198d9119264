import type { z } from "zod";
import { addIssue } from "../base/forms.ts";
import { ZOVA_CREDENTIAL_PREFIXES } from "../credentials/prefixes.ts";

const zovaPrefixes = Object.values(ZOVA_CREDENTIAL_PREFIXES).join("|");

/** What no text of a readiness report may hold: it names what is there, never a value. */
export const REPORT_STRING_PATTERNS = {
  credential: new RegExp(
    `(?<![a-z0-9])(?:sk-|gh[pousr]_|github_pat_|akia[a-z0-9]|${zovaPrefixes})|\\bbearer\\s+\\S`,
    "i",
  ),
  assignment: /\b[A-Za-z_][A-Za-z0-9_]*=\S/,
  /** Paths under "/data" are the same in every cell and tell nothing. */
  absolutePath: /(?<![\p{L}\p{N}._/-])\/(?!data(?:$|[\s/)"'\]]))/u,
  parentOrHomePath: /\\|(?<![A-Za-z0-9_.-])(?:\.\.(?:\/|$)|~[A-Za-z0-9_.-]*\/)/,
  control: /[\p{Cc}\u2028\u2029]/u,
};

/** Adds one issue for each offending text anywhere inside the value, at its own path. */
export function checkReportStrings(value: unknown, context: z.RefinementCtx, path: PropertyKey[] = []): void {
  if (typeof value === "string") {
    if (Object.values(REPORT_STRING_PATTERNS).some((pattern) => pattern.test(value))) {
      addIssue(context, path, "Expected value-free, single-line readiness metadata");
    }
  } else if (Array.isArray(value)) {
    for (const [index, entry] of value.entries()) checkReportStrings(entry, context, [...path, index]);
  } else if (typeof value === "object" && value !== null) {
    for (const [key, member] of Object.entries(value)) checkReportStrings(member, context, [...path, key]);
  }
}
