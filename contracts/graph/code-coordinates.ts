/*
 * Defines the bounded snapshot of one repository's code graph, from single commits and paths up to
 * the whole record. Small patterns are combined into symbol ids, which contracts, impact and edges
 * then use to refer to code. Refinements check what a single field can't show, such as a symbol's
 * path against its id or a freshness claim against its commits. Where knowledge can be missing,
 * the schemas make the producer say so with a reason instead of leaving a gap.
 */
import { z } from "zod";
import { addIssue, BareDigest, OffsetTimestamp, opaqueId, valuesAreUnique } from "../base/forms.ts";
import { gitCommitsMatch } from "../base/git-commits.ts";
import { refineCodeGraphProjection } from "../memory/library-rules.ts";

// The symbols, contracts, impact, ownership and edges of one repository, bounded, as its code graph publishes them.

const Count = z.int().min(0);
/**
 * Zero is refused, so it can't stand in for an unknown time; freshness uses null for that.
 */
const Time = z.int().positive();
/**
 * Lower-case hex, from an abbreviation of seven digits to a full hash of 64. Two texts of
 * different length may therefore mean the same commit.
 */
const Commit = z.string().regex(/^[a-f0-9]{7,64}$/);
const ProducerVersion = z.string().regex(/^[A-Za-z0-9][A-Za-z0-9.+_-]{0,63}$/);

/**
 * Exactly one slash, with 1 to 100 characters on each side.
 */
export const RepositoryName = z.string().regex(/^[A-Za-z0-9_.-]{1,100}\/[A-Za-z0-9_.-]{1,100}$/);

/**
 * Compares whole segments: "a/../b" has one, "a/..b" has none.
 */
const hasParentSegment = (path: string) => path.split("/").includes("..");

/**
 * Relative, with forward slashes and no white space. "#" is barred because it divides the path
 * from the name in a symbol id.
 */
export const ModulePath = z
  .string()
  .max(512)
  .regex(/^[^\s\\#/][^\s\\#]*$/)
  .refine((path) => !hasParentSegment(path));

/**
 * At most 256 characters. This is a piece of pattern source, put into the expression below twice.
 */
const identifier = "[A-Za-z_$][A-Za-z0-9_$]{0,255}";

/** A module path, "#", and up to four identifiers joined by dots. */
export const CoordinateSymbolId = z
  .string()
  .max(769)
  .regex(new RegExp(`^[^\\s\\\\#/][^\\s\\\\#]{0,511}#${identifier}(?:\\.${identifier}){0,3}$`))
  .refine((symbolId) => !hasParentSegment(coordinateSymbolModule(symbolId)));

export function coordinateSymbolModule(symbolId: string): string {
  // "src/a.ts#Box.open" gives "src/a.ts", and a text without "#" comes back whole. `split` with a
  // non-empty separator yields at least one element, so the assertion holds.
  return symbolId.split("#", 1)[0]!;
}

export const CoordinateProducer = z.strictObject({
  engine: z.literal("gitnexus"),
  version: ProducerVersion,
  nativeVersion: ProducerVersion,
  headCommit: Commit,
  indexedCommit: Commit,
  indexedAt: OffsetTimestamp,
  metadataDigest: BareDigest,
  captureDigest: BareDigest,
  groupDigest: BareDigest.nullable(),
});
export type CoordinateProducer = z.infer<typeof CoordinateProducer>;

export const CoordinateProducerOmission = z.strictObject({
  section: z.enum(["symbols", "contracts", "edges", "group", "impact", "ownership", "taint"]),
  reason: z.enum([
    "source_unreadable",
    "bound_reached",
    "symbol_unresolved",
    "cross_repo_bridge_absent",
    "group_snapshot_mismatch",
    "group_incomplete",
    "producer_unsupported",
    "pdg_not_indexed",
  ]),
});
export type CoordinateProducerOmission = z.infer<typeof CoordinateProducerOmission>;

/** Where the index stands against the repository's head. */
export const CoordinateFreshness = z
  .strictObject({
    state: z.enum(["exact", "behind", "unknown"]),
    headCommit: Commit.nullable(),
    indexedCommit: Commit.nullable(),
    indexedAt: Time.nullable(),
  })
  .superRefine(({ state, headCommit, indexedCommit }, context) => {
    // "unknown" makes no claim, so the commits may be null or differ in any way.
    if (state === "unknown") return;
    const refuse = (message: string) => addIssue(context, ["state"], message);
    if (headCommit === null || indexedCommit === null) {
      refuse("exact/behind require both the head and the indexed commit");
      // Without this return, null commits would go on to the comparison.
      return;
    }
    // Left to `gitCommitsMatch` instead of `===`, because either commit may be abbreviated. The
    // result decides both claims: a match contradicts "behind", a mismatch contradicts "exact".
    const match = gitCommitsMatch(headCommit, indexedCommit);
    if (state === "exact" && !match) refuse("exact requires the indexed commit to equal the head");
    if (state === "behind" && match) refuse("behind requires the indexed commit to differ from the head");
  });
export type CoordinateFreshness = z.infer<typeof CoordinateFreshness>;

export const CoordinateSymbol = z
  .strictObject({
    symbolId: CoordinateSymbolId,
    kind: z.enum([
      "function",
      "class",
      "method",
      "interface",
      "type",
      "enum",
      "variable",
      "route",
      "tool",
      "module",
      "unknown",
    ]),
    filePath: ModulePath,
  })
  .superRefine(({ symbolId, filePath }, context) => {
    // The path is stored twice, and this keeps the copies equal: the id "src/a.ts#open" allows
    // only "src/a.ts". The comparison is exact, including case.
    if (filePath !== coordinateSymbolModule(symbolId)) {
      addIssue(context, ["filePath"], "filePath must equal the symbol id's module prefix (ADR-0012)");
    }
  });
export type CoordinateSymbol = z.infer<typeof CoordinateSymbol>;

/**
 * Ties a named interface to the 1 to 64 symbols behind it. A symbol may appear only once in the
 * list.
 */
export const CoordinateContract = z
  .strictObject({
    id: z.string().regex(/^[A-Za-z0-9][A-Za-z0-9._:/@-]{0,199}$/),
    kind: z.enum(["route", "tool", "export", "event", "schema"]),
    symbolIds: z.array(CoordinateSymbolId).min(1).max(64),
    digest: BareDigest,
  })
  .superRefine(({ symbolIds }, context) => {
    if (!valuesAreUnique(symbolIds)) {
      addIssue(context, ["symbolIds"], "contract symbol ids must be unique");
    }
  });
export type CoordinateContract = z.infer<typeof CoordinateContract>;

export const CoordinateImpact = z.strictObject({
  target: CoordinateSymbolId,
  direct: Count,
  processes: Count,
  risk: z.enum(["LOW", "MEDIUM", "HIGH", "CRITICAL", "UNKNOWN"]),
  epistemic: z.enum(["exact", "lower-bound"]),
  atCommit: Commit,
});
export type CoordinateImpact = z.infer<typeof CoordinateImpact>;

/**
 * Each kind of owner carries just its own id. "unassigned" carries none, and being strict it
 * refuses a teamId or personId.
 */
export const CoordinateOwnership = z.strictObject({
  pathPrefix: ModulePath,
  owner: z.discriminatedUnion("kind", [
    z.strictObject({ kind: z.literal("team"), teamId: opaqueId("team") }),
    z.strictObject({ kind: z.literal("person"), personId: opaqueId("person") }),
    z.strictObject({ kind: z.literal("unassigned") }),
  ]),
});
export type CoordinateOwnership = z.infer<typeof CoordinateOwnership>;

const EdgeProducer = z.strictObject({
  engine: z.string().regex(/^[A-Za-z0-9][A-Za-z0-9._-]{0,63}$/),
  atCommit: Commit,
});

const EdgeEnd = z.strictObject({ repository: RepositoryName, symbolId: CoordinateSymbolId });
/**
 * Shared by both forms of an edge. Each end names its repository, so an edge can cross from one to
 * another.
 */
const edge = {
  from: EdgeEnd,
  to: EdgeEnd,
  kind: z.enum(["calls", "imports", "implements", "extends", "contract_consumes", "contract_provides"]),
};

/**
 * An available edge must name its producer and an unavailable one its reason; neither form accepts
 * the other's member.
 */
export const CoordinateEdge = z.discriminatedUnion("availability", [
  z.strictObject({ ...edge, availability: z.literal("available"), producer: EdgeProducer }),
  z.strictObject({
    ...edge,
    availability: z.literal("unavailable"),
    reason: z.enum([
      "graph_not_indexed",
      "pdg_not_indexed",
      "cross_repo_bridge_absent",
      "symbol_unresolved",
      "snapshot_missing",
    ]),
  }),
]);
export type CoordinateEdge = z.infer<typeof CoordinateEdge>;

/**
 * An empty list may be complete, but only if a producer vouches for it. That separates "there are
 * no edges" from "nobody looked".
 */
export const CoordinateEdgeList = z
  .strictObject({
    entries: z.array(CoordinateEdge).max(2000),
    complete: z.boolean(),
    producer: EdgeProducer.optional(),
  })
  .superRefine(({ complete, producer }, context) => {
    if (complete && !producer) addIssue(context, ["complete"], "complete requires a producer assertion");
  });
export type CoordinateEdgeList = z.infer<typeof CoordinateEdgeList>;

/**
 * Zero findings can be stated only together with a producer. Where no analysis ran, the other form
 * gives a reason and has no count that could be mistaken for a clean result.
 */
export const CoordinateTaint = z.discriminatedUnion("available", [
  z.strictObject({ available: z.literal(false), reason: z.enum(["pdg_not_indexed", "producer_unsupported"]) }),
  z.strictObject({ available: z.literal(true), producer: EdgeProducer, findings: Count }),
]);
export type CoordinateTaint = z.infer<typeof CoordinateTaint>;

/**
 * `total` has no upper limit, so it can exceed what the capped list beside it holds.
 */
const Bound = z.strictObject({ total: Count, truncated: z.boolean() });

/**
 * The array limits apply to each section separately, and one entry too many refuses the whole
 * snapshot, so a producer has to cut its lists before publishing. Rules that span sections are
 * left to `refineCodeGraphProjection`, which receives the assembled record.
 */
export const CoordinateSnapshot = z
  .strictObject({
    version: z.literal(1),
    repository: RepositoryName,
    producedAt: Time,
    freshness: CoordinateFreshness,
    symbols: z.array(CoordinateSymbol).max(2000),
    contracts: z.array(CoordinateContract).max(500),
    impact: z.array(CoordinateImpact).max(500),
    ownership: z.array(CoordinateOwnership).max(200),
    edges: CoordinateEdgeList,
    bounds: z.strictObject({ symbols: Bound, contracts: Bound, impact: Bound, ownership: Bound, edges: Bound }),
    taint: CoordinateTaint,
  })
  .superRefine(refineCodeGraphProjection);
export type CoordinateSnapshot = z.infer<typeof CoordinateSnapshot>;
