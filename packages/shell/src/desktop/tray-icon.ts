/*
 * Computes the tray picture pixel by pixel from shapes in a unit square, so any size comes from
 * the same geometry. The attention dot is tested before the ground and the letter, and so lies
 * over both.
 */
import type { TrayOptions } from "../shell.ts";

type Colour = readonly [red: number, green: number, blue: number];

const GROUND: Colour = [47, 95, 208];
const MARK: Colour = [255, 255, 255];
const ATTENTION: Colour = [240, 130, 40];

/** The mark as the bus wants pictures: width, height, and four bytes a pixel with the opacity first. */
export function drawTrayIcon(size: number, state: TrayOptions["state"]): [number, number, Buffer] {
  // Zeroed bytes are fully transparent, so places without a colour are left alone.
  const pixels = Buffer.alloc(size * size * 4);
  for (let y = 0; y < size; y++)
    for (let x = 0; x < size; x++) {
      // Half a pixel is added to sample at its centre: at size 24 the first is 0.5 / 24, about
      // 0.02.
      const colour = colourAt((x + 0.5) / size, (y + 0.5) / size, state);
      if (colour) pixels.set([255, ...colour], (y * size + x) * 4);
    }
  return [size, size, pixels];
}

/** Places run from 0 to 1, from the upper left corner. */
function colourAt(x: number, y: number, state: TrayOptions["state"]): Colour | null {
  if (state === "attention") {
    const distance = Math.hypot(x - 0.8, y - 0.2);
    if (distance < 0.17) return ATTENTION;
    // Leaves a clear ring around the dot.
    if (distance < 0.24) return null;
  }
  // Distance from an inner square reaching from 0.25 to 0.75. Up to 0.22 is ground, which makes a
  // square from 0.03 to 0.97 with round corners.
  const fromCorner = Math.hypot(Math.max(0, Math.abs(x - 0.5) - 0.25), Math.max(0, Math.abs(y - 0.5) - 0.25));
  if (fromCorner > 0.22) return null;
  return isLetter(x, y) ? MARK : GROUND;
}

function isLetter(x: number, y: number): boolean {
  if (x < 0.27 || x > 0.73 || y < 0.25 || y > 0.75) return false;
  const onBar = y < 0.36 || y > 0.64;
  // The stroke falls from the upper right to the lower left; at y 0.5 its middle is x 0.5, so it
  // covers 0.41 to 0.59.
  const onDiagonal = Math.abs(x - (0.73 - ((y - 0.25) / 0.5) * 0.46)) < 0.09;
  return onBar || onDiagonal;
}
