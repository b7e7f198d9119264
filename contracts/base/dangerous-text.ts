import { z } from "zod";

/** Control, invisible, direction and tag characters: what hides, reorders or repaints text. Both ends are inclusive. */
const dangerousRanges: readonly (readonly [number, number])[] = [
  [0x0000, 0x001f],
  [0x007f, 0x009f],
  [0x00ad, 0x00ad],
  [0x061c, 0x061c],
  [0x115f, 0x1160],
  [0x180e, 0x180e],
  [0x200b, 0x200f],
  [0x2028, 0x2029],
  [0x202a, 0x202e],
  [0x2060, 0x2064],
  [0x2066, 0x206f],
  [0x3164, 0x3164],
  [0xfeff, 0xfeff],
  [0xfff9, 0xfffb],
  [0xe0000, 0xe007f],
];

export function isDangerousCodePoint(codePoint: number): boolean {
  return dangerousRanges.some(([first, last]) => codePoint >= first && codePoint <= last);
}

/** `allowed` lists the characters that pass although they are dangerous, such as "\n\t" in a body. */
export function carriesDangerous(text: string, allowed = ""): boolean {
  for (const character of text) {
    if (isDangerousCodePoint(character.codePointAt(0)!) && !allowed.includes(character)) return true;
  }
  return false;
}

/** The text with the number of every dangerous character in its place, for people who decide on exactly this text. */
export function withDangerousShown(text: string): string {
  return Array.from(text, (character) => {
    const codePoint = character.codePointAt(0)!;
    if (!isDangerousCodePoint(codePoint) || "\n\t".includes(character)) return character;
    return `⟨U+${codePoint.toString(16).toUpperCase().padStart(4, "0")}⟩`;
  }).join("");
}

/** The text is checked as given and trimmed afterwards, so that even a dangerous character at an edge refuses it. */
export function structuredText(max: number, multiLine = false) {
  const allowed = multiLine ? "\n\t" : "";
  return z
    .string()
    .refine((text) => !carriesDangerous(text, allowed))
    .trim()
    .min(1)
    .max(max);
}
