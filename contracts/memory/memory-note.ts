import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";
import { MemoryNoteKind } from "./note-kind.ts";

export const NoteTrust = z.enum(["low", "medium", "high"]);
export type NoteTrust = z.infer<typeof NoteTrust>;

/** What the crew knows about a workspace. Nobody has confirmed it. */
export const MemoryNote = z.strictObject({
  id: z.string(),
  kind: MemoryNoteKind,
  text: z.string(),
  trust: NoteTrust,
  createdBy: z.string(),
  taskId: z.string().nullable(),
  chatId: z.string().nullable(),
  workspacePath: z.string().nullable(),
  /** Files and symbols that the note is about. */
  modules: z.array(z.string()),
  symbols: z.array(z.string()),
  topics: z.array(z.string()),
  createdAt: IsoTime,
});
export type MemoryNote = z.infer<typeof MemoryNote>;
