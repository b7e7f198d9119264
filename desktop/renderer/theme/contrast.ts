/**
 * Measures the contrast between two hex colours and shifts one until it stands out from the other.
 * Hex becomes channels, channels become a weighted luminance, and the ratio compares two of those.
 * The shift repeats this for mixed candidates and turns each back into hex.
 */
type Channels = [red: number, green: number, blue: number];

// Three or four digits are doubled; five or seven name no colour.
const HEX_COLOUR = /^#([0-9a-f]{3,4}|[0-9a-f]{6}|[0-9a-f]{8})$/i;

export function channels(hex: string): Channels {
  const digits = hex.replace("#", "");
  // "#fff" becomes "ffffff". Only the first six digits are read afterwards, so an alpha part is
  // ignored.
  const full = digits.length < 6 ? [...digits].map((digit) => digit + digit).join("") : digits;
  return [0, 2, 4].map((at) => Number.parseInt(full.slice(at, at + 2), 16)) as Channels;
}

export function relativeLuminance(hex: string): number {
  const [red, green, blue] = channels(hex).map(linear) as Channels;
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

export function contrastRatio(a: string, b: string): number {
  // Sorting makes the argument order irrelevant: black and white give 1.05 / 0.05 = 21 either way.
  const [darker, lighter] = [relativeLuminance(a), relativeLuminance(b)].sort((x, y) => x - y) as [number, number];
  return (lighter + 0.05) / (darker + 0.05);
}

/** Moves a colour away from its background, as little as the wanted contrast needs. */
export function ensureContrast(colour: string, background: string, target = 3): string {
  if (!HEX_COLOUR.test(colour)) return colour;
  let best = { colour, ratio: contrastRatio(colour, background) };
  const end = relativeLuminance(background) > 0.5 ? 0 : 255;
  const start = channels(colour);
  // Each step mixes from the original colour, so rounding doesn't add up; step 100 is pure black
  // or white.
  for (let step = 1; step <= 100 && best.ratio < target; step++) {
    const candidate = toHex(start.map((channel) => channel + (end - channel) * (step / 100)) as Channels);
    const ratio = contrastRatio(candidate, background);
    if (ratio > best.ratio) best = { colour: candidate, ratio };
  }
  return best.colour;
}

function linear(channel: number): number {
  const value = channel / 255;
  return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
}

function toHex(rgb: Channels): string {
  return `#${rgb.map((channel) => Math.round(channel).toString(16).padStart(2, "0")).join("")}`;
}
