/*
 * Reads the text of a claim coordinate into a kind, a value and, where one is named, a file, and
 * words the reason when a text is refused. A text that opens with a semantic prefix and a colon
 * goes to parseSemanticForm; everything else is read as a file path with an optional '#' symbol.
 * ClaimCoordinate trims the text, caps it at 320 characters and keeps the text itself, so a reader
 * who needs the parts has to parse it again.
 */
import { z } from "zod";
import { hasDotSegment } from "../base/dot-segments.ts";
import { addIssue, trimmedText } from "../base/forms.ts";

export const CoordinateKind = z.enum([
  "path",
  "symbol",
  "module",
  "api",
  "table",
  "flow",
  "contract",
  "test",
  "intent",
]);
export type CoordinateKind = z.infer<typeof CoordinateKind>;

/** What a coordinate text names. `file` is null where no file is named. */
export interface CoordinateForm {
  kind: CoordinateKind;
  value: string;
  file: string | null;
}

const semanticPrefixes = ["api", "table", "flow", "contract", "test", "intent"] as const;
type SemanticPrefix = (typeof semanticPrefixes)[number];

/**
 * The `+` refuses an empty rest, so "api:" with nothing after it is no coordinate.
 */
const oneToken = /^[^\s\p{Cc}#]+$/u;

export function relativeCanonicalPath(text: string): boolean {
  return !text.startsWith("/") && !hasDotSegment(text);
}

export function parseFileForm(text: string): CoordinateForm | null {
  // "lib/store#load" splits into the file "lib/store" and one symbol, while "#load" leaves an
  // empty file and is refused. The value keeps the whole text, symbol included.
  const [file, ...symbols] = text.split("#");
  if (!file || symbols.length > 1 || !relativeCanonicalPath(file)) return null;
  return { kind: symbols.length === 1 ? "symbol" : "path", value: text, file };
}

export function parseSemanticForm(prefix: SemanticPrefix, rest: string): CoordinateForm | null {
  if (!oneToken.test(rest)) return null;
  // Only a test's rest is a path, so only it is checked for a leading slash and dot segments and
  // fills `file`.
  if (prefix !== "test") return { kind: prefix, value: rest, file: null };
  return relativeCanonicalPath(rest) ? { kind: prefix, value: rest, file: rest } : null;
}

function semanticPrefixOf(text: string): SemanticPrefix | undefined {
  // The match is case-sensitive: "API:store" has no prefix here and is read as a path.
  return semanticPrefixes.find((prefix) => text.startsWith(`${prefix}:`));
}

export function parseClaimCoordinate(text: string): CoordinateForm | null {
  const prefix = semanticPrefixOf(text);
  // The extra 1 skips the colon: "api:store.load" is cut at 4 and leaves "store.load".
  return prefix ? parseSemanticForm(prefix, text.slice(prefix.length + 1)) : parseFileForm(text);
}

/** The sentence that says what is wrong with a coordinate; null for a canonical one. */
export function claimCoordinateProblem(text: string): string | null {
  // Comes before the parse, which would refuse "/lib" too but leave it to the general sentence at
  // the end.
  if (text.startsWith("/")) return "claim coordinates must be relative";
  if (parseClaimCoordinate(text)) return null;
  const prefix = semanticPrefixOf(text);
  if (prefix) {
    const testClause = prefix === "test" ? ", a workspace-relative test path" : "";
    return `a ${prefix}: coordinate is one canonical token after the prefix (no whitespace, no '#'${testClause})`;
  }
  if (text.split("#").length > 2) return "a symbol coordinate names exactly one symbol";
  return "claim coordinates must be canonical";
}

export const ClaimCoordinate = trimmedText(320).superRefine((text, context) => {
  const problem = claimCoordinateProblem(text);
  if (problem) addIssue(context, [], problem);
});
