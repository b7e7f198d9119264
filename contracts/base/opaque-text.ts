import { z } from "zod";

/** 1 to `max` characters of any kind but NUL, which joins texts into keys. */
export function opaqueText(max: number) {
  return z
    .string()
    .min(1)
    .max(max)
    .refine((text) => !text.includes("\0"));
}
