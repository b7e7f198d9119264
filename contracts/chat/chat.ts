import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";

export const TITLE_MAX = 200;

export const Chat = z.strictObject({
  id: z.string(),
  /** The chat's own task; its id is the chat's id. */
  taskId: z.string(),
  title: z.string(),
  status: z.enum(["active", "archived"]),
  workspacePath: z.string(),
  createdAt: IsoTime,
  updatedAt: IsoTime,
});
export type Chat = z.infer<typeof Chat>;
