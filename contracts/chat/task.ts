/*
 * Checks a task strictly: unknown keys are refused, and chatId must be present, even as null.
 */
import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";

export const Task = z.strictObject({
  id: z.string(),
  chatId: z.string().nullable(),
  title: z.string(),
  status: z.enum(["open", "done", "closed"]),
  lastActivityAt: IsoTime,
});
export type Task = z.infer<typeof Task>;
