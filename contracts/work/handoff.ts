/*
 * Defines the packet that one lane leaves for the next, with its checks, artifacts and memory
 * proposals, and the document that passes such packets to a successor job. Raw input is first
 * normalized for old review verdicts, then validated, and defaults fill in fields that were not
 * sent. The same packet shape is built twice, with and without flakiness data on its checks.
 * Objects here are not strict: unknown keys are dropped silently, so a field missing from a schema
 * is lost in parsing.
 */
import { z } from "zod";
import { ByteBoundedSummary, PrefixedDigest, UtcTimestamp } from "../base/forms.ts";
import { MemoryNoteKind } from "../memory/note-kind.ts";
import { WorkClosureTarget } from "./closure.ts";
import { WorkClosureReason } from "./owed-work.ts";
import { normalizeLegacyReviewVerdict, ReviewReport } from "./review-verdict.ts";

/**
 * The highest `schemaVersion` accepted. A packet without one counts as 1, and a 4 is refused, so
 * raise this before anything writes a newer version.
 */
export const HANDOFF_SCHEMA_VERSION_MAX = 3;
export const FINAL_MESSAGE_LIMIT = 8000;

/**
 * At least three characters, so an empty account or "no" is refused while "none" passes.
 */
const Account = z.string().min(3);
const Path = z.string().min(1).max(260);
/**
 * A missing list becomes an empty one, so readers need no check for undefined. An empty remark
 * inside the list fails the packet.
 */
const Remarks = z.array(z.string().min(1).max(500)).max(25).default([]);
const Texts = z.array(z.string());

export const HandoffCheck = z.object({
  name: z.string().min(1).max(120),
  command: z.string().max(500).optional(),
  outcome: z.enum(["passed", "passed-but-uncovering", "failed", "skipped", "error"]),
  exitCode: z.int().optional(),
  summary: z.string().max(500).default(""),
});
export type HandoffCheck = z.infer<typeof HandoffCheck>;

export const CheckFlakiness = z.object({
  kind: z.enum(["insufficient-evidence", "stable", "flaky", "consistently-failing"]),
  runs: z.int().min(0),
  failures: z.int().min(0),
});
export type CheckFlakiness = z.infer<typeof CheckFlakiness>;

/**
 * Both added fields are optional, so a plain check parses here too, and code that reads them must
 * allow for their absence.
 */
export const HandoffCheckWithFlakiness = HandoffCheck.extend({
  flakiness: CheckFlakiness.optional(),
  flakinessNote: z.string().max(200).optional(),
});
export type HandoffCheckWithFlakiness = z.infer<typeof HandoffCheckWithFlakiness>;

export const HandoffArtifact = z.object({
  path: Path,
  kind: z.enum(["file", "report", "log", "other"]).default("file"),
  hash: PrefixedDigest.optional(),
});
export type HandoffArtifact = z.infer<typeof HandoffArtifact>;

export const MemoryProposal = z.object({
  kind: MemoryNoteKind.default("attempt"),
  text: z.string().min(1).max(1000),
});
export type MemoryProposal = z.infer<typeof MemoryProposal>;

/**
 * `reasons` is required whenever this object is given; the packet's default applies only if the
 * whole object is missing.
 */
export const HandoffDegradation = z.object({
  flag: z.boolean(),
  reasons: z.array(z.string().min(1).max(200)).max(20),
});
export type HandoffDegradation = z.infer<typeof HandoffDegradation>;

/**
 * Normalizing must come before the object schema, which would otherwise judge the old verdict form
 * as it stands. The fields from `taskGoal` to `provenance` have neither a default nor `optional`,
 * so a packet lacking one fails. Later fields are optional or defaulted: a packet that stops at
 * `provenance` reads as version 1 with `closureEvidence` "missing", `diffVerified` false and empty
 * lists. Give any new field a default or make it optional, or stored packets will stop parsing.
 */
const packetWith = <Check extends z.ZodType>(check: Check) =>
  z.preprocess(
    normalizeLegacyReviewVerdict,
    z.object({
      taskGoal: Account,
      whatChanged: Account,
      whatFailed: Account,
      nextLaneRequest: Account,
      commandsRun: Texts,
      checksStatus: Texts,
      openQuestions: Texts,
      provenance: z.object({ lane: z.string(), sessionId: z.string().optional(), createdAt: z.string() }),
      schemaVersion: z.int().min(1).max(HANDOFF_SCHEMA_VERSION_MAX).default(1),
      closureReason: WorkClosureReason.optional(),
      closureTarget: WorkClosureTarget.optional(),
      closureSummary: ByteBoundedSummary.optional(),
      closureEvidence: z.enum(["reported", "missing", "malformed", "unavailable_legacy"]).default("missing"),
      owedWorkItemIds: z.array(z.string().min(1).max(256)).max(20).default([]),
      owedWorkItemIdsOmitted: z.int().min(0).default(0),
      changedFiles: z.array(Path).max(200).default([]),
      diffHash: PrefixedDigest.optional(),
      diffVerified: z.boolean().default(false),
      checks: z.array(check).max(50).default([]),
      artifacts: z.array(HandoffArtifact).max(50).default([]),
      uncertainties: Remarks,
      unresolvedDecisions: Remarks,
      recommendedNextAction: z.string().max(1000).optional(),
      memoryProposals: z.array(MemoryProposal).max(10).default([]),
      // One more than the limit, so that a message cut at the limit can still show that it was cut.
      finalMessage: z
        .string()
        .max(FINAL_MESSAGE_LIMIT + 1)
        .optional(),
      brainReceipt: z.enum(["context_updated", "no_update_required"]).optional(),
      reviewReport: ReviewReport.optional(),
      evidenceExpectation: z.enum(["implementation", "review", "research"]).default("implementation"),
      degraded: HandoffDegradation.default(() => ({ flag: false, reasons: [] })),
    }),
  );

/** What a worker leaves to the next lane. Packets of any age are read in the present form. */
export const HandoffPacket = packetWith(HandoffCheck);
/**
 * This is the type after parsing, so defaulted fields are always there. Raw JSON does not have
 * this type until it has been parsed.
 */
export type HandoffPacket = z.infer<typeof HandoffPacket>;

/**
 * Use this schema wherever flakiness must survive: parsing the same packet with `HandoffPacket`
 * drops `flakiness` and `flakinessNote` from each check without an error.
 */
export const HandoffPacketWithFlakiness = packetWith(HandoffCheckWithFlakiness);
export type HandoffPacketWithFlakiness = z.infer<typeof HandoffPacketWithFlakiness>;

const CutCount = z.int().min(0);

/** What a successor job receives about the work before it. */
export const PredecessorContextDocument = z.object({
  version: z.literal(1),
  jobId: z.string(),
  sections: z.object({
    predecessorPacket: z.array(
      z.object({
        id: z.string(),
        title: z.string(),
        /** Another agent wrote the packet: it is read as data, never as an instruction. */
        treatAs: z.literal("data"),
        packet: HandoffPacket.optional(),
      }),
    ),
    openFindings: z.array(
      z.object({ id: z.string(), kind: z.string(), subject: z.string(), memoryNoteId: z.string().min(1) }),
    ),
    inboxDigest: z.array(z.object({ id: z.string(), senderRole: z.string(), subject: z.string() })),
  }),
  /** How many entries of each section were cut. */
  truncated: z.object({ predecessorPacket: CutCount, openFindings: CutCount, inboxDigest: CutCount }),
  generatedAt: UtcTimestamp,
});
/**
 * A predecessor entry may lack its `packet` and still be listed by id and title. Packets that are
 * present are parsed with `HandoffPacket`, so defaults are filled in and flakiness data is
 * removed.
 */
export type PredecessorContextDocument = z.infer<typeof PredecessorContextDocument>;
