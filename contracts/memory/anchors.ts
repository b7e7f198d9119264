/*
 * Describes how memory notes are tied to repository files and tasks, and how a lookup through
 * these anchors accounts for its outcome. Anchors travel in partitions whose schemas are strict
 * and bound the length of their lists. The diagnostics are looser: unknown members are dropped,
 * not refused. When nothing is surfaced, the reason is a key of the table of sentences, from which
 * the reason's schema is made.
 */
import { z } from "zod";
import { opaqueText } from "../base/opaque-text.ts";

const AnchorText = opaqueText(512);

/** A backslash inside a part is an ordinary character. */
export function isRepositoryRelativePath(text: string): boolean {
  // Refuses a leading slash or backslash and a drive letter. "C:notes.md" fails too, as does a
  // relative name such as "a:b.ts".
  if (/^(?:[\\/]|[A-Za-z]:)/.test(text)) return false;
  // "src/../x.ts" fails on its "..", "src//x.ts" and "src/" on an empty part. Empty text fails as
  // well, since split yields one empty part. "..foo" is an ordinary name and passes.
  return text.split("/").every((part) => part !== "" && part !== "." && part !== "..");
}

export const NoteAnchorKind = z.enum(["code", "work"]);
export type NoteAnchorKind = z.infer<typeof NoteAnchorKind>;

export const CodeAnchorPath = opaqueText(1024).refine(
  isRepositoryRelativePath,
  "a code anchor is a repository-relative file path",
);

/** The files and tasks through which a memory note is found. */
export const NoteAnchors = z.strictObject({
  noteId: AnchorText,
  codeAnchors: z.array(CodeAnchorPath).max(64),
  taskIds: z.array(AnchorText).max(64),
});
export type NoteAnchors = z.infer<typeof NoteAnchors>;

/**
 * A list over its limit fails the whole partition; nothing is cut to fit.
 */
export const NoteAnchorPartition = z.strictObject({
  partitionKey: AnchorText,
  sourceRevision: AnchorText,
  notes: z.array(NoteAnchors).max(4096),
});
export type NoteAnchorPartition = z.infer<typeof NoteAnchorPartition>;

export const NoteDerivation = z.enum(["authored", "inferred"]);
export type NoteDerivation = z.infer<typeof NoteDerivation>;
/**
 * Null and undefined both parse and stay as they are: no default is filled in, so an unknown
 * derivation does not turn into "authored".
 */
export const OptionalNoteDerivation = NoteDerivation.nullish();

export const NoteReviewStatus = z.enum(["pending", "reviewed", "deferred"]);
export type NoteReviewStatus = z.infer<typeof NoteReviewStatus>;
export const OptionalNoteReviewStatus = NoteReviewStatus.nullish();

export const NoteSortKey = z.enum(["updatedAt", "supportCount"]);
export type NoteSortKey = z.infer<typeof NoteSortKey>;

/** Why no note was surfaced, each with the sentence that says so. */
export const memoryEmptySentences = {
  no_anchors: "No anchors resolved for this target, so the gate had nothing to look up.",
  no_module_anchor:
    "That target named a symbol but no file, and memory is anchored to files — so the gate had nothing to look up. Re-run with the file that defines it.",
  no_notes_on_anchors:
    "The gate looked and found no memory anchored to this radius at all — nothing is recorded here yet, not even unconfirmed.",
  withheld_no_crew_chat:
    "Memory IS anchored to this radius, but none of it is human-confirmed and this read is not inside a crew chat, so the gate withheld all of it. Confirm a note to surface it here.",
  withheld_by_gate: "Memory IS anchored to this radius, but none of it passed the gate for this read.",
  withheld_agent_projection:
    "The gate admitted memory for this radius, but this surface is confirmed-only, so none of it was shown. Confirm the notes to surface them.",
  index_unavailable:
    "The memory index could not be read for part of this radius, so an empty result here means UNKNOWN, not none.",
} as const;

/**
 * A new entry in the table is enough to make its key a valid reason. The cast is needed because
 * Object.keys is typed as string[], which would lose the literal names.
 */
export const MemoryEmptyReason = z.enum(Object.keys(memoryEmptySentences) as (keyof typeof memoryEmptySentences)[]);
export type MemoryEmptyReason = z.infer<typeof MemoryEmptyReason>;

const AnchorCoverage = z.object({ requested: z.number(), resolved: z.number() });

/** What the memory gate looked at for one edit radius. */
export const MemorySurfacingDiagnostics = z.object({
  anchors: z.object({ modules: AnchorCoverage, symbols: AnchorCoverage, unreadable: z.number() }),
  notes: z.object({ considered: z.number(), admitted: z.number(), surfaced: z.number() }),
  admittedBy: z.object({ humanConfirmed: z.number(), crewVouched: z.number(), trustFloor: z.number() }),
  /** The read was inside a crew chat. */
  crewChat: z.boolean(),
  emptyReason: MemoryEmptyReason.optional(),
});
export type MemorySurfacingDiagnostics = z.infer<typeof MemorySurfacingDiagnostics>;
