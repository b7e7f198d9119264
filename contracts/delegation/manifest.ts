/*
 * Defines what a session, an orchestrator and a delegated child are each told about their limits,
 * as strict Zod schemas that refuse unknown members. Numeric ceilings come from the shared limits,
 * and refinements then compare members with each other: depth with maxDepth, timeouts with the
 * wall budget, the child's workspace with the root's. The final union accepts either delegation
 * manifest and tells them apart by `authority`.
 */
import { z } from "zod";
import { hasDotSegment } from "../base/dot-segments.ts";
import { addIssue, OffsetTimestamp, trimmedText, UtcTimestamp } from "../base/forms.ts";
import { PROPAGATABLE_TOOLS } from "../tools/tiers.ts";
import {
  DELEGATION_CHILD_WALL_MAX_MS,
  DELEGATION_MAX_CHILDREN_PER_PARENT,
  DELEGATION_MAX_DEPTH,
  DELEGATION_MAX_DESCENDANT_WALL_MS,
  DELEGATION_MAX_ITERATIONS,
  DELEGATION_MAX_TOTAL_DESCENDANTS,
  DELEGATION_MIN_POST_OUTPUT_TIMEOUT_MS,
  DELEGATION_MIN_STARTUP_TIMEOUT_MS,
} from "./limits.ts";

const text = z.string().min(1);
const credential = z.string().min(32).max(512);
const jobId = trimmedText(128);

/**
 * Dot segments must be refused here because `isInside` compares plain text: "/repo/../etc" begins
 * with "/repo/" and would otherwise count as inside "/repo".
 */
const workspacePath = trimmedText(4096).refine((path) => !hasDotSegment(path), "workspace paths must be canonical");

/**
 * Whole numbers with both ends included. The lower end is 1 unless given, so a limit of zero is
 * refused.
 */
function upTo(max: number, min = 1) {
  return z.int().min(min).max(max);
}

/** Tells a session that the operator attached from outside where the brain is and as what it speaks to it. Holds credentials. */
export const SeatManifest = z.strictObject({
  version: z.literal(1),
  apiBase: z.url(),
  apiToken: credential,
  jobId: text,
  delegationToken: credential,
  chatId: text,
  chatTaskId: text,
  workspacePath: text,
  vendor: text,
  expiresAt: UtcTimestamp,
  operatorGitHubLogin: z.string().min(1).max(200).optional(),
  bootstrap: z.literal(true).optional(),
  appVersion: text.optional(),
  buildId: text.optional(),
});
export type SeatManifest = z.infer<typeof SeatManifest>;

/**
 * The optional timeouts fall back to 0 inside the refinement only. An omitted one therefore can't
 * exceed maxWallMs, and the parsed budget still lacks it.
 */
const ChildBudget = z
  .strictObject({
    maxWallMs: upTo(DELEGATION_CHILD_WALL_MAX_MS),
    maxIterations: upTo(DELEGATION_MAX_ITERATIONS).optional(),
    startupTimeoutMs: upTo(DELEGATION_CHILD_WALL_MAX_MS, DELEGATION_MIN_STARTUP_TIMEOUT_MS).optional(),
    postOutputTimeoutMs: upTo(DELEGATION_CHILD_WALL_MAX_MS, DELEGATION_MIN_POST_OUTPUT_TIMEOUT_MS).optional(),
  })
  .superRefine(({ maxWallMs, startupTimeoutMs = 0, postOutputTimeoutMs = 0 }, context) => {
    // A timeout equal to the wall budget passes. Both checks run, so with a budget of 60000,
    // timeouts of 60002 and 60001 give two issues, this one first.
    if (postOutputTimeoutMs > maxWallMs) {
      addIssue(context, ["postOutputTimeoutMs"], "budget.postOutputTimeoutMs exceeds budget.maxWallMs");
    }
    if (startupTimeoutMs > maxWallMs) {
      addIssue(
        context,
        ["startupTimeoutMs"],
        `budget.startupTimeoutMs (${startupTimeoutMs} ms) exceeds budget.maxWallMs (${maxWallMs} ms); the no-first-output window must fit inside the wall budget`,
      );
    }
  });

/** What a delegated child may never do, whoever asks. */
export const forbiddenAuthority = z.tuple([
  z.literal("govern"),
  z.literal("approve"),
  z.literal("merge"),
  z.literal("ship"),
]);

/** A loop, since a pattern for it takes forever on a long run of separators. */
function withoutTrailingSeparators(path: string): string {
  let end = path.length;
  // Stops by itself on an empty text or one made only of separators, since `path[-1]` is
  // undefined. "/repo//" becomes "/repo" and "/" becomes "".
  while (path[end - 1] === "/" || path[end - 1] === "\\") end--;
  return path.slice(0, end);
}

function isInside(path: string, root: string): boolean {
  const [inner, outer] = [withoutTrailingSeparators(path), withoutTrailingSeparators(root)];
  // The slash after the root keeps "/repository" out of "/repo". A root of "/" is trimmed to "",
  // so every path that starts with a slash lies inside it. Only a forward slash counts as the
  // boundary: "/repo\x" is outside "/repo".
  return inner === outer || inner.startsWith(`${outer}/`);
}

/** What one child of a delegation tree receives. The paths are compared as texts: resolve links before trusting them. */
export const DelegationChildManifest = z
  .strictObject({
    version: z.literal(1),
    rootJobId: jobId,
    parentJobId: jobId,
    jobId,
    depth: upTo(DELEGATION_MAX_DEPTH),
    maxDepth: upTo(DELEGATION_MAX_DEPTH),
    maxChildrenPerParent: upTo(DELEGATION_MAX_CHILDREN_PER_PARENT),
    maxTotalDescendants: upTo(DELEGATION_MAX_TOTAL_DESCENDANTS),
    rootWorkspace: workspacePath,
    workspacePath,
    budget: ChildBudget,
    deadlineAt: OffsetTimestamp,
    delegationIterationCap: upTo(DELEGATION_MAX_ITERATIONS),
    authority: z.literal("work"),
    forbiddenAuthority,
    canDelegate: z.boolean(),
    fileAuthority: z.enum(["read", "edit"]).default("read"),
    propagatedTools: z.array(z.enum(PROPAGATABLE_TOOLS)).min(6).max(PROPAGATABLE_TOOLS.length),
    narrowingAttested: z.literal(true),
  })
  .superRefine((manifest, context) => {
    // The field limits bound depth and maxDepth separately, each from 1 to 3. Only this comparison
    // refuses a pair such as depth 3 with maxDepth 2.
    if (manifest.depth > manifest.maxDepth) addIssue(context, ["depth"], "delegation depth exceeds maxDepth");
    if (!isInside(manifest.workspacePath, manifest.rootWorkspace)) {
      addIssue(context, ["workspacePath"], "child workspace must remain inside the root workspace");
    }
    // Works in one direction only: a manifest with canDelegate set may still leave the delegate
    // tool out.
    if (!manifest.canDelegate && manifest.propagatedTools.includes("delegate")) {
      addIssue(context, ["propagatedTools"], "a manifest that cannot delegate must not propagate the delegate tool");
    }
  });
export type DelegationChildManifest = z.infer<typeof DelegationChildManifest>;

/**
 * Spread into both versions below, so a change here alters both. They differ only in
 * maxDescendantWallMs, which version 2 requires, up to 8 × 30 minutes, and version 1 refuses as an
 * unknown key.
 */
const orchestratorLimits = {
  jobId,
  workspacePath,
  maxDepth: upTo(DELEGATION_MAX_DEPTH),
  maxChildrenPerParent: upTo(DELEGATION_MAX_CHILDREN_PER_PARENT),
  maxTotalDescendants: upTo(DELEGATION_MAX_TOTAL_DESCENDANTS),
  maxIterations: upTo(DELEGATION_MAX_ITERATIONS),
  deadlineAt: OffsetTimestamp,
  authority: z.literal("orchestrator"),
  childAuthority: z.literal("work"),
  narrowingRequired: z.literal(true),
};

/** Bounds the tree that a coordinator may grow. */
export const OrchestratorDelegationManifest = z.discriminatedUnion("version", [
  z.strictObject({ version: z.literal(1), ...orchestratorLimits }),
  z.strictObject({
    version: z.literal(2),
    ...orchestratorLimits,
    maxDescendantWallMs: upTo(DELEGATION_MAX_DESCENDANT_WALL_MS),
  }),
]);
export type OrchestratorDelegationManifest = z.infer<typeof OrchestratorDelegationManifest>;

/**
 * Parsing goes by `authority` first: "work" leads to the child manifest, "orchestrator" to the
 * inner union, which then goes by `version`. The two authority literals must stay distinct for
 * this to work.
 */
export const DelegationManifest = z.discriminatedUnion("authority", [
  OrchestratorDelegationManifest,
  DelegationChildManifest,
]);
export type DelegationManifest = z.infer<typeof DelegationManifest>;
