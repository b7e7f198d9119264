/*
 * Defines the configuration of a job's harness: the lane and its profile overlay, the checks, the
 * needs, the budget, the evaluator and the memory settings. Every member is optional or has a
 * default, so an empty object is a valid harness, and the shared default at the end is made from
 * one. Rules that span several members sit in the refinement of HarnessConfig, which ties the kind
 * of loop to the evaluator and the evaluator to a worktree.
 */
import { z } from "zod";
import { addIssue } from "../base/forms.ts";
import { laneProfileSchema } from "../vendors/lane-profile.ts";
import { VENDOR_REGISTRY } from "../vendors/registry.ts";
import { VendorId } from "../vendors/vendor-id.ts";
import { HarnessCheck } from "./check.ts";
import { LoopKind, MaxIterations } from "./loop.ts";

/**
 * The bare members of the lane profile, from which the overlay takes those that have a default and
 * strips it. A missing env then stays missing, where the profile's own schema would fill it in.
 */
const profile = laneProfileSchema.shape;

/** Only what the harness sets: a default filled in here would wipe the profile beneath. */
export const LaneProfileOverlay = laneProfileSchema.extend({
  mcpServers: profile.mcpServers.removeDefault().optional(),
  contextFiles: profile.contextFiles.removeDefault().optional(),
  addDirs: profile.addDirs.removeDefault().optional(),
  allowedTools: profile.allowedTools.removeDefault().optional(),
  deniedTools: profile.deniedTools.removeDefault().optional(),
  env: profile.env.removeDefault().optional(),
  extraArgs: profile.extraArgs.removeDefault().optional(),
  rawConfig: profile.rawConfig.removeDefault().optional(),
});
export type LaneProfileOverlay = z.infer<typeof LaneProfileOverlay>;

export const HarnessRequirements = z.object({
  interactive: z.boolean().default(false),
  worktree: z.boolean().default(false),
  inPlace: z.boolean().default(false),
  tools: z.array(z.string().min(1).max(64)).max(32).default([]),
});
export type HarnessRequirements = z.infer<typeof HarnessRequirements>;

/**
 * Each limit may be left out on its own, and an empty budget sets none.
 */
export const HarnessBudget = z.object({
  maxWallMs: z.int().min(1).optional(),
  maxTurns: z.int().min(1).optional(),
  maxIterations: MaxIterations.optional(),
});
export type HarnessBudget = z.infer<typeof HarnessBudget>;

/**
 * The lane is looked up in the vendor registry and refused unless its authority includes
 * evaluation. Since optional wraps that test, leaving the lane out skips it. The diff limit is
 * 64,000 bytes and the timeout two minutes unless set.
 */
export const EvaluatorConfig = z.object({
  laneKey: VendorId.refine(
    (vendor) => VENDOR_REGISTRY[vendor].authority.evaluator,
    "lane is not authorized to run the evaluator loop",
  ).optional(),
  criteria: z.string().min(1).max(8000),
  model: z.string().min(1).max(200).optional(),
  maxDiffBytes: z.int().min(1).max(1_000_000).default(64_000),
  timeoutMs: z.int().min(1).max(600_000).default(120_000),
});
export type EvaluatorConfig = z.infer<typeof EvaluatorConfig>;

/**
 * Shared by topics and modules: up to 32 entries each, and an empty list when left out.
 */
const MemoryAnchors = z.array(z.string().min(1).max(256)).max(32).default([]);

export const MemorySliceConfig = z.object({
  topics: MemoryAnchors,
  modules: MemoryAnchors,
  k: z.int().min(1).max(20).default(5),
});
export type MemorySliceConfig = z.infer<typeof MemorySliceConfig>;

/** How a job runs: what it needs, what it is checked with and how far it may go. */
export const HarnessConfig = z
  .object({
    description: z.string().default(""),
    laneKey: z.string().min(1).optional(),
    profileOverlay: LaneProfileOverlay.default({}),
    checks: z.array(HarnessCheck).default([]),
    requires: HarnessRequirements.prefault({}),
    preauthorizedTools: z.array(z.string()).default([]),
    budget: HarnessBudget.default({}),
    loopKind: LoopKind.extract(["check_repair", "critique_patch"]).default("check_repair"),
    evaluator: EvaluatorConfig.optional(),
    memorySlice: MemorySliceConfig.prefault({}),
    memoryCapture: z.enum(["mine", "reference"]).default("mine"),
  })
  .superRefine(({ loopKind, evaluator, requires }, context) => {
    // Refuses a mismatch either way: critique_patch without an evaluator, or an evaluator with
    // another kind. As the kind defaults to check_repair, giving an evaluator alone isn't enough.
    // The empty path puts the issue on the configuration as a whole.
    if ((loopKind === "critique_patch") !== (evaluator !== undefined)) {
      addIssue(context, [], "critique_patch requires exactly one evaluator configuration");
    }
    // The worktree defaults to false, so a harness with an evaluator must ask for it outright.
    if (evaluator && !requires.worktree) {
      addIssue(context, [], "Evaluator harnesses require an isolated worktree");
    }
  });
export type HarnessConfig = z.infer<typeof HarnessConfig>;

/**
 * Parsed once, when the module loads, and shared by its importers: changing it in place would
 * change it for all of them. The prefaulted members run through their own schemas, so requires
 * comes out with its three flags false and an empty tools list, while budget stays an empty
 * object.
 */
export const DEFAULT_HARNESS_CONFIG: HarnessConfig = HarnessConfig.parse({});
