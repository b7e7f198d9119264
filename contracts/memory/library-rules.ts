/*
 * Cross-field rules that compare parts of a value with one another, written as refinement
 * callbacks for a Zod schema. Both functions expect input that already has the right shape, return
 * nothing and report each broken rule as an issue on the context they are given, so one parse can
 * yield several refusals. The manifest rules relate principals to their parents; the projection
 * rules relate published lists to their declared bounds and to the projection's repository.
 */
import type { z } from "zod";
import { addIssue, uniqueNames, valuesAreUnique } from "../base/forms.ts";
import { idsLeadingIntoCircles } from "../crew/parent-links.ts";

interface Principal {
  principalId: string;
  parentId?: string;
  depth: number;
  maxDepth: number;
}

/** The principals of a manifest form one tree, in which nobody may delegate deeper than their parent. */
export function refineCapabilityManifest(
  manifest: { principals: readonly Principal[]; servers: readonly { logicalId: string }[] },
  context: z.RefinementCtx,
): void {
  const { principals, servers } = manifest;
  // The path stays empty, so these refusals sit on the manifest itself and do not say which
  // principal broke the rule.
  const refuse = (message: string) => addIssue(context, [], message);
  uniqueNames(
    principals.map((principal) => principal.principalId),
    context,
    "principalId",
  );
  uniqueNames(
    servers.map((server) => server.logicalId),
    context,
    "logicalId",
  );
  // A root is recognised by depth 0, not by a missing parent. An empty list counts zero roots and
  // is refused, and so are two roots.
  if (principals.filter((principal) => principal.depth === 0).length !== 1) {
    refuse("a capability manifest requires exactly one root principal");
  }
  // With a duplicate id the last principal wins the lookup, and children are then compared with
  // that one. The duplicate has been reported above by then.
  const byId = new Map(principals.map((principal) => [principal.principalId, principal]));
  for (const { parentId, depth, maxDepth } of principals) {
    if (depth === 0 && parentId !== undefined) refuse("root principal cannot declare a parent");
    if (depth > 0 && parentId === undefined) refuse("non-root principal requires a parent");
    // A root that wrongly names a parent does not stop here and is also compared with that parent.
    if (parentId === undefined) continue;
    const parent = byId.get(parentId);
    if (!parent) {
      refuse("parentId is not in this manifest");
      continue;
    }
    // With a parent at depth 0 and maxDepth 2, a child at depth 2 with maxDepth 3 breaks both this
    // rule and the next.
    if (depth !== parent.depth + 1) refuse("child depth must equal parent depth + 1");
    if (maxDepth > parent.maxDepth) refuse("child maxDepth cannot exceed parent maxDepth");
  }
  // Depths around a circle cannot all be parent plus one, so a depth refusal comes along with this
  // one. The separate check names the actual cause, once for each principal concerned.
  const circling = idsLeadingIntoCircles(
    new Map(principals.map((principal) => [principal.principalId, principal.parentId])),
  );
  for (const { principalId } of principals) {
    if (circling.has(principalId)) refuse("principal lineage cannot contain a cycle");
  }
}

interface PublishedBound {
  total: number;
  truncated: boolean;
}

interface CodeCoordinates {
  repository: string;
  symbols: readonly { symbolId: string }[];
  contracts: readonly { id: string }[];
  impact: readonly { risk: string; epistemic: string }[];
  ownership: readonly unknown[];
  edges: {
    entries: readonly { from: { repository: string }; to: { repository: string } }[];
    complete: boolean;
  };
  bounds: Record<"symbols" | "contracts" | "impact" | "ownership" | "edges", PublishedBound>;
}

/** A projection may publish a part of what it found, but has to say so. */
export function refineCodeGraphProjection(projection: CodeCoordinates, context: z.RefinementCtx): void {
  const { repository, symbols, contracts, impact, ownership, edges, bounds } = projection;
  const published = { symbols, contracts, impact, ownership, edges: edges.entries };
  for (const name of ["symbols", "contracts", "impact", "ownership", "edges"] as const) {
    const { total, truncated } = bounds[name];
    const listed = published[name].length;
    if (total < listed) {
      addIssue(context, ["bounds", name, "total"], "total cannot be smaller than the published list");
    }
    // The comparison binds tighter than the inequality, so the flag is held against total >
    // listed. A total of 5 with 3 listed needs true; 3 with 3 needs false.
    if (truncated !== total > listed) {
      addIssue(context, ["bounds", name, "truncated"], "truncated must equal total > published length");
    }
  }
  if (bounds.edges.truncated && edges.complete) {
    addIssue(context, ["edges", "complete"], "a truncated edge list cannot be complete");
  }
  if (!valuesAreUnique(symbols.map((symbol) => symbol.symbolId))) {
    addIssue(context, ["symbols"], "symbol ids must be unique");
  }
  if (!valuesAreUnique(contracts.map((contract) => contract.id))) {
    addIssue(context, ["contracts"], "contract ids must be unique");
  }
  for (const [index, { from, to }] of edges.entries.entries()) {
    // One end in the own repository is enough; an edge is refused when both ends lie elsewhere.
    if (from.repository !== repository && to.repository !== repository) {
      addIssue(context, ["edges", "entries", index], "an edge must touch the projection's own repository");
    }
  }
  for (const [index, { epistemic, risk }] of impact.entries()) {
    if (epistemic === "exact" && risk === "UNKNOWN") {
      addIssue(context, ["impact", index, "epistemic"], "an UNKNOWN risk cannot claim exact epistemics");
    }
  }
}
