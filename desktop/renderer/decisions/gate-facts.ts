/*
 * Turns a gate tag into the words an operator reads before approving it. The tag is parsed, and
 * tags without a known action end in null. For the others, fixed wording is looked up by action
 * and joined with a scope built from the tag's own values. Callers use the null to refuse
 * approval, so an action must be known here before it can be approved.
 */
import { compareCodeUnits } from "@zova/contracts/base/canonical-json";
import { type GateTag, parseGateTag } from "@zova/contracts/gates/gate-tag";
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";

/** What approving a gate authorises, in ZOVA's own words: the agent only adds its reason. */
export interface GateFacts {
  action: string;
  /**
   * The one field that depends on the tag's values, such as "Claude Code 1 · Codex 2".
   */
  scope: string;
  consequence: string;
  /**
   * How far one approval reaches, for example a single use for one exact plan.
   */
  authority: string;
}

/** Null for a tag that names nothing that could be carried out. */
export function gateFacts(gateTag: string): GateFacts | null {
  const tag = parseGateTag(gateTag);
  // Covers both a tag that doesn't parse and one that parses with an action not known by name.
  // After this check the type is narrowed to NamedTag, which the lookup and scopeOf need.
  if (!tag || tag.action === "other") return null;
  return { ...WORDS[tag.action], scope: scopeOf(tag) };
}

type NamedTag = Exclude<GateTag, { action: "other" }>;

/**
 * The Record type demands an entry for each named action, so a new one in GateTag doesn't compile
 * until its words are written.
 */
const WORDS: Record<NamedTag["action"], Omit<GateFacts, "scope">> = {
  set_fleet: {
    action: "Resize local agent fleet",
    consequence: "ZOVA will add or remove local agent slots to match these exact counts.",
    authority: "One-use approval",
  },
  apply_workflow: {
    action: "Apply workflow proposal",
    consequence: "ZOVA will materialize the hash-bound workflow steps and make them eligible for dispatch.",
    authority: "One-use approval tied to this exact plan",
  },
  amend_workflow: {
    action: "Append steps to a running workflow",
    consequence:
      "ZOVA will append the hash-bound steps to a run that is already executing and make them eligible for dispatch. No existing step, budget, or status changes.",
    authority: "One-use approval tied to this exact amendment",
  },
  raise_budget: {
    action: "Raise delegation budget",
    consequence:
      "ZOVA will apply each displayed bound to this mission, so its pool, lifetime capacity, and/or concurrent child capacity can increase.",
    authority: "One-use approval tied to this exact job and displayed bounds",
  },
  mission_rollover: {
    action: "Roll over attached mission",
    consequence:
      "ZOVA will archive this attached mission (its lifetime descendant cap is spent) and start a successor mission in the same chat with a fresh cap. The connected session keeps working; running work is not killed, and no budget, role or model binding changes.",
    authority: "One-use approval tied to this exact mission and spent count",
  },
  apply_topology: {
    action: "Apply crew topology",
    consequence:
      "ZOVA will realize the evaluated crew plan as fleet capacity: idle seats are added or retired to the bound counts. Working seats are never killed, and no role, model, or dispatch binding changes.",
    authority: "One-use approval tied to this exact plan digest + fleet counts",
  },
  dispatch_action: {
    action: "Run full-auto vendor action",
    consequence:
      "The selected vendor may modify the selected workspace without incremental permission prompts for this one-shot action.",
    authority: "One-use approval tied to this exact action",
  },
};

function scopeOf(tag: NamedTag): string {
  // Has no default: under strict checks a new action without a case is a compile error, instead of
  // an undefined scope.
  switch (tag.action) {
    case "set_fleet":
      // No counts give an empty text, which is falsy, so "set_fleet none" reads "No fleet-count
      // change".
      return countsText(tag.counts, " ", " · ") || "No fleet-count change";
    case "apply_workflow":
      // Without a hash the second part is falsy and parts leaves it out. With one,
      // 0123456789abcdef is cut to 0123456789ab for display.
      return parts(`Workflow ${tag.runId}`, tag.proposalHash && `proposal ${tag.proposalHash.slice(0, 12)}`);
    case "amend_workflow":
      return parts(
        `Workflow ${tag.runId}`,
        `amendment ${tag.amendmentId.slice(0, 8)}`,
        tag.stepsHash && `steps ${tag.stepsHash.slice(0, 12)}`,
      );
    case "raise_budget":
      // The optional bounds are compared with undefined, so a bound of 0 would still be shown.
      // With children=4 and no descendants, the text ends in "concurrent children 4".
      return parts(
        `Job ${tag.jobId.slice(0, 8)}`,
        `pool ${tag.poolMs} ms`,
        tag.descendants !== undefined && `lifetime descendants ${tag.descendants}`,
        tag.children !== undefined && `concurrent children ${tag.children}`,
      );
    case "mission_rollover":
      return parts(`Job ${tag.jobId.slice(0, 8)}`, `${tag.issued} descendants used`);
    case "apply_topology": {
      // Uses "=" and ", " because the counts form a single part here, and " · " already divides
      // the parts: "fleet Claude Code=1, Codex=2".
      const counts = countsText(tag.counts, "=", ", ") || "(no change)";
      return parts(`Plan ${tag.planDigest.slice(0, 12)}`, `fleet ${counts}`);
    }
    case "dispatch_action":
      return parts(vendorLabel(tag.vendor), tag.verb);
  }
}

/**
 * Drops false, undefined and empty texts before joining, so an absent value leaves no stray dot.
 */
function parts(...texts: (string | false | undefined)[]): string {
  return texts.filter(Boolean).join(" · ");
}

function countsText(counts: ReadonlyMap<string, number>, between: string, separator: string): string {
  // Sorted by vendor id, not by label, so the same counts read the same in whatever order the tag
  // gives them. The spread makes a new array and leaves the map alone.
  return [...counts]
    .toSorted(([a], [b]) => compareCodeUnits(a, b))
    .map(([vendor, count]) => `${vendorLabel(vendor)}${between}${count}`)
    .join(separator);
}
