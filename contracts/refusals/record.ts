/*
 * Describes a refusal, builds it and turns it into one line of text for a given audience.
 * buildRefusal settles the defaults and the disclosure; renderRefusalLine later adds the evidence
 * that the rule's entry in the catalogue names for that audience, and the next action. The record
 * keeps all its evidence, so the choice of what to show is made at reading time. The zod schemas
 * give the forms that can be parsed from outside data.
 */
import { z } from "zod";
import { type RefusalAudience, type RefusalRule, refusalRules } from "./rules.ts";

const text = z.string().min(1);

/** What the reader of a refusal can do about it. */
export const NextAction = z.discriminatedUnion("kind", [
  z.object({ kind: z.literal("none"), because: text }),
  z.object({ kind: z.literal("operator"), action: text }),
  z.object({ kind: z.literal("command"), command: text, action: text }),
  z.object({ kind: z.literal("retry"), after: text }),
]);
export type NextAction = z.infer<typeof NextAction>;

/**
 * Values are plain scalars, so they can be written directly as label=value.
 */
const RefusalEvidence = z.object({ label: z.string(), value: z.union([z.string(), z.number(), z.boolean()]) });
export type RefusalEvidence = z.infer<typeof RefusalEvidence>;

const Disclosure = z.enum(["full", "withheld"]);
type Disclosure = z.infer<typeof Disclosure>;

/** A refusal as it travels. */
export const DispatchRefusal = z.object({
  code: z
    .string()
    .max(128)
    .regex(/^[a-z][a-z0-9_.-]*$/),
  reason: text,
  next: NextAction,
  retryable: z.boolean(),
});
export type DispatchRefusal = z.infer<typeof DispatchRefusal>;

export const DispatchRefusalDetail = DispatchRefusal.extend({
  surface: text,
  disclosure: Disclosure,
  evidence: z.array(RefusalEvidence),
});
export type DispatchRefusalDetail = z.infer<typeof DispatchRefusalDetail>;

/**
 * rule is any string and not only a known code; a rule that the catalogue lacks discloses no
 * evidence.
 */
export interface RefusalRecord {
  rule: string;
  summary: string;
  /** Who refused: a screen, a tool. */
  surface: string;
  evidence: readonly RefusalEvidence[];
  nextAction?: NextAction;
  disclosure: Disclosure;
}

/** Their details would tell a prober what exists. */
export const alwaysWithheldRules: readonly string[] = [
  "partition.mismatch",
  "capability.job_mismatch",
  "a2a.peer_credential_invalid",
  "a2a.citation_refused",
  "a2a.task_not_found",
  "a2a.external_address_unbound",
  "a2a.external_not_waitable",
];

/** Evidence whose label holds one of these is shown to nobody. */
export const neverDisclosedWords: readonly string[] = [
  "token",
  "bearer",
  "secret",
  "capability",
  "apiKey",
  "password",
  "credential",
];

type RefusalDraft = Pick<RefusalRecord, "rule" | "summary" | "surface"> &
  Partial<Pick<RefusalRecord, "evidence" | "nextAction" | "disclosure">>;

/** A caller may withhold any refusal, but never open one that is always withheld. */
export function buildRefusal({
  rule,
  summary,
  surface,
  evidence = [],
  nextAction,
  disclosure,
}: RefusalDraft): RefusalRecord {
  // The fixed list wins over the caller: "partition.mismatch" built with "full" still comes out as
  // "withheld". For other rules the caller's choice counts, and "full" is the default. Without a
  // next action the key is absent rather than undefined.
  return {
    rule,
    summary,
    surface,
    evidence,
    ...(nextAction && { nextAction }),
    disclosure: alwaysWithheldRules.includes(rule) ? "withheld" : (disclosure ?? "full"),
  };
}

/**
 * Both sides are lowercased, since the list itself holds "apiKey". A word counts anywhere in the
 * label, so "leaseToken" and even "tokenless" are held back.
 */
export function isNeverDisclosed(label: string): boolean {
  const lower = label.toLowerCase();
  return neverDisclosedWords.some((word) => lower.includes(word.toLowerCase()));
}

function disclosedLabels(rule: string, audience: RefusalAudience): readonly string[] {
  // An own-key test, because a rule named "constructor" would otherwise find an inherited member
  // that has no disclose lists.
  if (!Object.hasOwn(refusalRules, rule)) return [];
  return (refusalRules as Record<string, RefusalRule>)[rule]!.disclose[audience];
}

/**
 * Goes through the rule's labels and not through the evidence, so the catalogue sets the order and
 * unlisted evidence stays out. Of two entries with one label the first is used; a label without
 * evidence is dropped by the empty array.
 */
export function disclosedEvidence(refusal: RefusalRecord, audience: RefusalAudience): RefusalEvidence[] {
  return disclosedLabels(refusal.rule, audience)
    .filter((label) => !isNeverDisclosed(label))
    .flatMap((label) => refusal.evidence.find((entry) => entry.label === label) ?? []);
}

/**
 * The texts must fit their frames: an operator action starts with a bare verb, as in "an operator
 * must index the code". There is no default case, so a new kind needs its own.
 */
export function describeAction(action: NextAction): string {
  switch (action.kind) {
    case "none":
      return `no way forward: ${action.because}`;
    case "operator":
      return `an operator must ${action.action}`;
    case "command":
      return `${action.action} — \`${action.command}\``;
    case "retry":
      return `retry ${action.after}`;
  }
}

export function renderRefusalLine(refusal: RefusalRecord, audience: RefusalAudience): string {
  const evidence = disclosedEvidence(refusal, audience).map(({ label, value }) => `${label}=${value}`);
  // Each part brings its own leading space, so an absent one leaves no gap.
  const shown = evidence.length > 0 ? ` [${evidence.join(" · ")}]` : "";
  const action = refusal.nextAction ? ` → ${describeAction(refusal.nextAction)}` : "";
  // The note is for agents and outside peers; the operator's line never carries it.
  const withheld = refusal.disclosure === "withheld" && audience !== "operator";
  return `${refusal.summary}${shown}${action}${withheld ? " (details deliberately withheld)" : ""}`;
}
