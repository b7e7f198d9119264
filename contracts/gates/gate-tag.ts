/*
 * Turns an approval's tag text into a typed action and back. Both directions go through one table
 * with an entry per action: a pattern for the arguments, a reader for its named groups and a
 * writer. Reading first checks the brackets, then the action's name, then the arguments. The
 * table's type demands an entry for every action except "other", so a new action can't be added to
 * the union alone.
 */
import { compareCodeUnits } from "../base/canonical-json.ts";
import { parseCanonicalCounts } from "./counts.ts";

/** The one action, with its arguments, that an approval stands for. */
export type GateTag =
  | { action: "set_fleet"; counts: ReadonlyMap<string, number> }
  | { action: "apply_topology"; planDigest: string; counts: ReadonlyMap<string, number> }
  | { action: "apply_workflow"; runId: string; proposalHash?: string }
  | { action: "amend_workflow"; runId: string; amendmentId: string; stepsHash?: string }
  | { action: "dispatch_action"; vendor: string; verb: string }
  | { action: "mission_rollover"; jobId: string; issued: number }
  | { action: "raise_budget"; jobId: string; poolMs: number; descendants?: number; children?: number }
  | { action: "other" };

type Action = Exclude<GateTag["action"], "other">;
type Words = Record<string, string | undefined>;

/**
 * `write` must produce a text that `form` matches and `read` turns back into the same tag, or a
 * written tag would come back as "other".
 */
interface Form<Tag> {
  form: RegExp;
  read(words: Words): Tag;
  write(tag: Tag): string;
}

/** How each action's arguments are written; what has another form is no action that anybody could approve. */
const forms: { [Name in Action]: Form<Extract<GateTag, { action: Name }>> } = {
  set_fleet: {
    form: /^(?<counts>.*)$/,
    // This pattern matches any arguments, so unreadable counts don't lead to "other" but are
    // simply absent from the map. "none" gives an empty map, which is written as "none" again.
    read: ({ counts = "" }) => ({ action: "set_fleet", counts: parseCanonicalCounts(counts) }),
    write: ({ counts }) => countsText(counts),
  },
  apply_topology: {
    form: /^plan=(?<plan>[0-9a-f]{64}) counts=(?<counts>\S+)$/,
    read: ({ plan = "", counts = "" }) => ({
      action: "apply_topology",
      planDigest: plan,
      counts: parseCanonicalCounts(counts),
    }),
    write: ({ planDigest, counts }) => `plan=${planDigest} counts=${countsText(counts)}`,
  },
  apply_workflow: {
    form: /^runId=(?<runId>\S+)(?: proposal=(?<hash>\S+))?$/,
    // Spreading an undefined hash adds nothing, so proposalHash is absent rather than present as
    // undefined.
    read: ({ runId = "", hash }) => ({ action: "apply_workflow", runId, ...(hash && { proposalHash: hash }) }),
    write: ({ runId, proposalHash }) => `runId=${runId}${proposalHash ? ` proposal=${proposalHash}` : ""}`,
  },
  amend_workflow: {
    form: /^runId=(?<runId>\S+) amendment=(?<amendment>\S+)(?: steps=(?<hash>\S+))?$/,
    read: ({ runId = "", amendment = "", hash }) => ({
      action: "amend_workflow",
      runId,
      amendmentId: amendment,
      ...(hash && { stepsHash: hash }),
    }),
    write: ({ runId, amendmentId, stepsHash }) =>
      `runId=${runId} amendment=${amendmentId}${stepsHash ? ` steps=${stepsHash}` : ""}`,
  },
  dispatch_action: {
    form: /^vendor=(?<vendor>\S+) action=(?<verb>\S+)$/,
    read: ({ vendor = "", verb = "" }) => ({ action: "dispatch_action", vendor, verb }),
    write: ({ vendor, verb }) => `vendor=${vendor} action=${verb}`,
  },
  mission_rollover: {
    form: /^jobId=(?<jobId>\S+) issued=(?<issued>[0-9]{1,9})$/,
    // At most nine digits match, so the number is exact. Leading zeros match too but are not
    // written back: "042" returns as "42".
    read: ({ jobId = "", issued }) => ({ action: "mission_rollover", jobId, issued: Number(issued) }),
    write: ({ jobId, issued }) => `jobId=${jobId} issued=${issued}`,
  },
  raise_budget: {
    form: /^jobId=(?<jobId>\S+) pool=(?<pool>[0-9]+)(?: descendants=(?<descendants>[0-9]+))?(?: children=(?<children>[0-9]+))?$/,
    // The groups are still strings here, so "0" is truthy and descendants=0 is kept as the number
    // 0. The writer compares with undefined for the same reason; a test for truth would drop that
    // zero.
    read: ({ jobId = "", pool, descendants, children }) => ({
      action: "raise_budget",
      jobId,
      poolMs: Number(pool),
      ...(descendants && { descendants: Number(descendants) }),
      ...(children && { children: Number(children) }),
    }),
    write: ({ jobId, poolMs, descendants, children }) =>
      `jobId=${jobId} pool=${poolMs}${descendants === undefined ? "" : ` descendants=${descendants}`}${
        children === undefined ? "" : ` children=${children}`
      }`,
  },
};

/** Null for a text that is no gate tag at all; "other" for one that names nothing that could be carried out. */
export function parseGateTag(text: string): GateTag | null {
  // The action ends at the first space, and at least one character must follow it. Without the m
  // flag, `$` matches only at the very end, so a trailing space or line break makes the text no
  // tag.
  const parts = /^\[gate:(\S+) ([^\n\r\u2028\u2029]+)\]$/.exec(text);
  if (!parts) return null;
  const [, action = "", words = ""] = parts;
  // Must come before the lookup in `forms`, which has no entry for an unknown name.
  if (!isAction(action)) return { action: "other" };
  const found = forms[action].form.exec(words);
  return found ? forms[action].read(found.groups ?? {}) : { action: "other" };
}

export function writeGateTag(tag: Exclude<GateTag, { action: "other" }>): string {
  // The cast is needed because TypeScript can't see that the entry picked by tag.action is the one
  // for this very tag.
  const { write } = forms[tag.action] as Form<typeof tag>;
  return `[gate:${tag.action} ${write(tag)}]`;
}

function isAction(text: string): text is Action {
  // Looks at own keys only. With `in`, "toString" would pass as an action, since every plain
  // object inherits it.
  return Object.hasOwn(forms, text);
}

function countsText(counts: ReadonlyMap<string, number>): string {
  // Sorted so that equal counts give the same text whatever order they were added in: codex=1 and
  // claude-code=2 become "claude-code=2,codex=1". The spread makes a new array, so the caller's
  // map keeps its order.
  const pairs = [...counts].sort(([a], [b]) => compareCodeUnits(a, b));
  return pairs.map(([vendor, count]) => `${vendor}=${count}`).join(",") || "none";
}
