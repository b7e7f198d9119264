/*
 * Describes evidence about one path through the code graph, either as a bound path or as a reason
 * why there is none, told apart by the status. A bound path is checked against its own contents:
 * the uncertainties are derived from its commits, truncation and layer, and the declared list must
 * name the same ones. Evidence without a path follows a simpler rule that looks only at whether
 * the indexed commit is known. Parsing CodePathEvidence runs all of this, so a producer has to
 * work out its uncertainties before it hands the evidence over.
 */
import { z } from "zod";
import { addIssue } from "../base/forms.ts";
import { gitCommitsMatch } from "../base/git-commits.ts";

export const CODE_PATH_EVIDENCE_VERSION = 1;
export const CODE_PATH_HOP_LIMIT = 64;

/**
 * Abbreviated hashes from 7 characters up are admitted, in lower case only, so two spellings of
 * one commit can differ as strings. That is why commits are compared with gitCommitsMatch and not
 * with ===.
 */
const Commit = z.string().regex(/^[a-f0-9]{7,64}$/);
const Repository = z.string().min(1).max(512);

export const CodeLocation = z.strictObject({
  symbolId: z.string().min(1).max(512),
  filePath: z.string().min(1).max(1024),
  line: z.int().min(1).nullable(),
});
export type CodeLocation = z.infer<typeof CodeLocation>;

export const CodePathProducer = z.strictObject({
  id: z.string().min(1).max(64),
  version: z.string().min(1).max(64),
});
export type CodePathProducer = z.infer<typeof CodePathProducer>;

export const CodePathLayer = z.enum(["available", "partial", "unavailable", "unsupported"]);
export type CodePathLayer = z.infer<typeof CodePathLayer>;

/** A path from a source to a sink through the code graph. */
export const CodePath = z.strictObject({
  repository: Repository,
  indexedCommit: Commit.nullable(),
  workspaceHead: Commit.nullable(),
  producer: CodePathProducer,
  layer: CodePathLayer,
  source: CodeLocation,
  sink: CodeLocation,
  direction: z.enum(["source_to_sink", "sink_to_source"]),
  variable: z.string().min(1).max(256).nullable(),
  hops: z.array(CodeLocation).max(CODE_PATH_HOP_LIMIT),
  truncated: z.boolean(),
  sanitizerObserved: z.string().min(1).max(512).nullable(),
});
export type CodePath = z.infer<typeof CodePath>;

export const CodePathUncertainty = z.enum([
  "indexed_commit_unknown",
  "index_commit_mismatch",
  "hops_truncated",
  "layer_partial",
]);
export type CodePathUncertainty = z.infer<typeof CodePathUncertainty>;

/** What the observation itself leaves uncertain. */
export function deriveCodePathUncertainty(path: CodePath): CodePathUncertainty[] {
  const { indexedCommit, workspaceHead, truncated, layer } = path;
  const flags: CodePathUncertainty[] = [];
  // The two commit flags exclude each other. An unknown workspace head raises neither, since there
  // is nothing to compare the indexed commit with.
  if (indexedCommit === null) flags.push("indexed_commit_unknown");
  else if (workspaceHead !== null && !gitCommitsMatch(workspaceHead, indexedCommit))
    flags.push("index_commit_mismatch");
  if (truncated) flags.push("hops_truncated");
  if (layer === "partial") flags.push("layer_partial");
  return flags;
}

/** What is wrong with a declaration; empty when it is exact. */
export function boundUncertaintyIssues(path: CodePath, declared: readonly CodePathUncertainty[]): string[] {
  const derived = deriveCodePathUncertainty(path);
  // Compares both ways without regard to order. With layer "partial" and ["hops_truncated"]
  // declared on an untruncated path, it reports one missing flag and one that the path doesn't
  // bear out.
  return [
    ...derived.filter((flag) => !declared.includes(flag)).map((flag) => `missing derived uncertainty ${flag}`),
    ...declared
      .filter((flag) => !derived.includes(flag))
      .map((flag) => `undeclared-by-observation uncertainty ${flag}`),
  ];
}

const evidence = {
  version: z.literal(CODE_PATH_EVIDENCE_VERSION),
  uncertainty: z.array(CodePathUncertainty).max(8),
};

const BoundCodePath = z
  .strictObject({ ...evidence, status: z.literal("bound"), path: CodePath })
  .superRefine(({ path, uncertainty }, context) => {
    // The enum also holds "unavailable" and "unsupported", which belong to evidence without a
    // path.
    if (path.layer !== "available" && path.layer !== "partial") {
      addIssue(context, ["path", "layer"], "a bound path needs an available or partial layer");
    }
    for (const issue of boundUncertaintyIssues(path, uncertainty)) addIssue(context, ["uncertainty"], issue);
  });

const UnavailableCodePath = z
  .strictObject({
    ...evidence,
    status: z.literal("pdg_unavailable"),
    repository: Repository,
    indexedCommit: Commit.nullable(),
    producer: CodePathProducer.nullable(),
    layer: CodePathLayer.exclude(["available"]),
    reason: z.enum(["layer_missing", "operation_unsupported", "index_missing", "producer_incompatible", "index_churn"]),
  })
  .superRefine(({ indexedCommit, uncertainty }, context) => {
    // Compared as JSON text, so the list must match exactly: a null commit needs just
    // ["indexed_commit_unknown"], a known one needs [], and a repeated flag is refused.
    const expected = JSON.stringify(indexedCommit === null ? ["indexed_commit_unknown"] : []);
    if (JSON.stringify(uncertainty) !== expected) {
      addIssue(context, ["uncertainty"], `unavailable evidence must declare exactly ${expected}`);
    }
  });

/** A path that was found, or why none could be bound. */
export const CodePathEvidence = z.discriminatedUnion("status", [BoundCodePath, UnavailableCodePath]);
export type CodePathEvidence = z.infer<typeof CodePathEvidence>;
