import { TITLE_MAX } from "@zova/contracts/chat/chat";
import { CONTROL_WAIT_MAX_MS } from "@zova/contracts/control/wait";
import { z } from "zod";

// Members that many operations share.

/** By this a repeated request is recognised, and counts once. */
export const requestId = z.string().min(1).max(200).optional();

/** How long the brain holds its answer back when there is nothing new. */
export const waitMs = z.int().min(0).max(CONTROL_WAIT_MAX_MS).default(0);

export const title = z.string().trim().min(1).max(TITLE_MAX);

export const Done = z.strictObject({ ok: z.literal(true) });
