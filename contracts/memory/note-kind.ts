import { z } from "zod";

/** What a memory note, or a finding that becomes one, says. */
export const MemoryNoteKind = z.enum(["decision", "constraint", "convention", "attempt", "question", "ownership"]);
export type MemoryNoteKind = z.infer<typeof MemoryNoteKind>;
