import { z } from "zod";

// Members that many operations share.

/** By this a repeated request is recognised, and counts once. */
export const requestId = z.string().min(1).max(200).optional();

/** The longest that the brain holds an answer back. */
export const WAIT_MAX_MS = 25_000;
export const waitMs = z.int().min(0).max(WAIT_MAX_MS).default(0);

export const title = z.string().trim().min(1).max(200);

export const Done = z.strictObject({ ok: z.literal(true) });
