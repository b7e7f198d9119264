/*
 * Two checks for credentials in free text: one looks for a named assignment, the other for a
 * random-looking run. Both give up at once when no credential word occurs.
 */
import { CREDENTIAL_WORDS, isPlaceholder } from "./words.ts";

const assignment = /(?<![A-Za-z0-9_.-])([A-Za-z0-9_.-]+)["']?[ \t]*[:=][ \t]*/g;
/**
 * Sticky, so the value must start right at lastIndex. A quoted text with spaces matches no
 * alternative.
 */
const literal = /"([^"\s]*)"|'([^'\s]*)'|([^\s"',;]+)/y;
const SHORTEST_SECRET = 12;

/** A credential-like name is assigned a literal that is no placeholder. */
export function hasSecretAssignment(text: string): boolean {
  if (!CREDENTIAL_WORDS.test(text)) return false;
  // The shared global pattern keeps its position after an early return; without this the next call
  // would start mid-text.
  assignment.lastIndex = 0;
  for (let match = assignment.exec(text); match; match = assignment.exec(text)) {
    if (!CREDENTIAL_WORDS.test(match[1]!)) continue;
    literal.lastIndex = assignment.lastIndex;
    const found = literal.exec(text);
    if (!found) continue;
    const value = found[1] ?? found[2] ?? found[3]!;
    if (value.length >= SHORTEST_SECRET && !isPlaceholder(value)) return true;
    // Continues behind the value, so its content isn't read as another name.
    assignment.lastIndex = literal.lastIndex;
  }
  return false;
}

/** The text mentions credentials and holds a long base64-like run that looks random. */
export function hasHighEntropyValue(text: string): boolean {
  if (!CREDENTIAL_WORDS.test(text)) return false;
  for (const { 0: run, index } of text.matchAll(/[A-Za-z0-9+/_-]{40,}={0,2}/g)) {
    const end = index + run.length;
    const isTemplate =
      (text[index - 1] === "<" && text[end] === ">") || (text.startsWith("${", index - 2) && text[end] === "}");
    // Hex digits reach at most log2(16) = 4 bits, so digests don't count.
    if (!isTemplate && !isPlaceholder(run) && bitsPerCharacter(run) > 4) return true;
  }
  return false;
}

function bitsPerCharacter(text: string): number {
  const counts = new Map<string, number>();
  for (const character of text) counts.set(character, (counts.get(character) ?? 0) + 1);
  let bits = 0;
  for (const count of counts.values()) bits -= (count / text.length) * Math.log2(count / text.length);
  return bits;
}
