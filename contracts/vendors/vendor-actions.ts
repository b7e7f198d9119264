/*
 * Holds the commands that each vendor offers as plain, frozen data, which the menu builder lists
 * and the resolver turns into profile patches. Entries are spread from shared bases such as
 * `model` or `fullAuto`, then adjusted; in a spread the later key wins, so overrides have to
 * follow the base. The channel decides the outcome: "flag" and "profileField" yield a patch for
 * the lane, while for the other kinds the resolver reports support and gate without one.
 */
import { frozen } from "../base/frozen.ts";
import { type LaneProfile, PermissionMode, SandboxMode } from "./lane-profile.ts";
import type { VendorId } from "./vendor-id.ts";
import { effortLevelsOf } from "./vendor-sets.ts";

/** In texts "{arg}" stands for the action's argument, "{args}" for all of its text, "{target}" for the target, if any. */
export type VendorActionChannel =
  | { kind: "profileField"; patch: Partial<LaneProfile> }
  | { kind: "flag"; args: readonly string[] }
  | { kind: "subcommand"; command?: string; argv: readonly string[] }
  | { kind: "promptPrefix"; text: string }
  | { kind: "sessionSlash"; command: string };

export type VendorRunMode = "one-shot" | "interactive";

/** One of a vendor's own commands, and how ZOVA gives it to the vendor. */
export interface VendorAction {
  /**
   * Has to be unique within a vendor, since the resolver takes the first match; the menu also
   * shows it as the command.
   */
  id: string;
  label: string;
  /**
   * Placeholders stay in the table as they are; the resolver fills "{arg}" and "{args}" in a copy.
   */
  channel: VendorActionChannel;
  extraPatch?: Partial<LaneProfile>;
  /**
   * Checked twice: the menu leaves out an action of another mode, and the resolver refuses it.
   */
  modes: readonly VendorRunMode[];
  /** "invariant-guarded": only inside ZOVA's own guards. */
  parity: "clean" | "needs-work" | "invariant-guarded";
  /**
   * Only "refuse" makes the resolver turn an action down. The other gates come back with
   * `supported: true`, and acting on them is left to the caller.
   */
  gate: "none" | "dispatch-gate" | "egress-gate" | "fail-closed-interpose" | "refuse" | "warn";
  /**
   * The value tested is the first argument, trimmed; `name` is the word used for it in a refusal.
   */
  arg?: { name: string; required: boolean };
  /**
   * The match is exact and case counts. Without this list the resolver accepts whatever the
   * argument holds, unless it is required and blank.
   */
  argValues?: readonly string[];
  /** Still being proven in use. */
  dogfood?: boolean;
  /**
   * Concerns the menu alone; the resolver still finds the action by its id and returns its gate.
   */
  hidden?: boolean;
  /**
   * For a "refuse" gate this is the reason given to the user; otherwise it goes along with the
   * menu row.
   */
  note?: string;
}

const ONE_SHOT = ["one-shot"] as const;
const BOTH = ["one-shot", "interactive"] as const;
/**
 * Sets `modes` too, so an entry that runs in one mode only must state its own after this spread,
 * as cursor's "plan" does.
 */
const free = { modes: BOTH, parity: "clean", gate: "none" } as const;
const required = (name: string) => ({ name, required: true });
/**
 * Takes a loose record because "{arg}" isn't yet a fitting value for a field such as `sandbox`.
 * The resolver fills strings at any depth: with "max", codex's effort becomes { rawConfig: {
 * model_reasoning_effort: "max" } }.
 */
const field = (patch: Record<string, unknown>): VendorActionChannel => ({ kind: "profileField", patch });

/**
 * There is no `argValues`, so any name that isn't blank passes: "gpt-5.5" gives { model: "gpt-5.5"
 * }.
 */
const model: VendorAction = {
  id: "model",
  label: "Set model",
  channel: field({ model: "{arg}" }),
  ...free,
  arg: required("model"),
};
/**
 * "full-auto" is filtered out because this action has no gate; it can be had only through the
 * action of that name, which asks for approval.
 */
const permissionMode: VendorAction = {
  id: "permission-mode",
  label: "Permission mode",
  channel: field({ permissionMode: "{arg}" }),
  ...free,
  arg: required("mode"),
  argValues: PermissionMode.options.filter((mode) => mode !== "full-auto"),
};
/**
 * The values come from the schema's own enum, so a mode added there is offered here too; cursor
 * replaces the list with a shorter one.
 */
const sandbox: VendorAction = {
  id: "sandbox",
  label: "Sandbox mode",
  channel: field({ sandbox: "{arg}" }),
  ...free,
  arg: required("mode"),
  argValues: SandboxMode.options,
};
/**
 * Not yet a whole `VendorAction`: the channel and the levels differ by vendor and are added in the
 * table. `as const` keeps the literal types that parity and gate need.
 */
const effort = { id: "effort", label: "Reasoning effort", ...free, arg: required("level") } as const;
/**
 * The patch has no placeholder and the action no `arg`, so whatever the user types after the
 * command has no effect on it.
 */
const fullAuto: VendorAction = {
  id: "full-auto",
  label: "Full-auto (bypass prompts)",
  channel: field({ permissionMode: "full-auto" }),
  modes: BOTH,
  parity: "invariant-guarded",
  gate: "dispatch-gate",
  note: "One-shot runs need approval and stay sandboxed; interactive bypass is unavailable.",
};
/**
 * A "flag" channel, so resolving it in a one-shot run adds "--cloud" to the lane's `extraArgs` and
 * hands back "egress-gate".
 */
const cloud: VendorAction = {
  id: "cloud",
  label: "Cloud / remote offload",
  channel: { kind: "flag", args: ["--cloud"] },
  modes: ONE_SHOT,
  parity: "invariant-guarded",
  gate: "egress-gate",
  hidden: true,
  note: "leaves this machine, hidden unless the operator opts into egress",
};
/**
 * Lacks a channel because the entries differ there: claude-code's names its executable, fake's
 * doesn't. The target may be left out without a refusal.
 */
const ultrareview = {
  id: "ultrareview",
  label: "Deep review (ultrareview)",
  modes: ONE_SHOT,
  parity: "clean",
  gate: "none",
  arg: { name: "target", required: false },
} as const;
/**
 * "{target}" isn't filled by the resolver, which builds no patch for a subcommand.
 */
const ultrareviewArgv = ["ultrareview", "{target}", "--json"];

/** Each vendor's own commands, in the order of the menus. */
export const VENDOR_ACTIONS: Readonly<Record<VendorId, readonly VendorAction[]>> = frozen({
  "claude-code": [
    model,
    { ...effort, channel: { kind: "flag", args: ["--effort", "{arg}"] }, argValues: effortLevelsOf("claude-code") },
    permissionMode,
    {
      ...sandbox,
      modes: ONE_SHOT,
      parity: "needs-work",
      note: "claude has no native sandbox; ZOVA's OS sandbox is the boundary",
    },
    { id: "plan", label: "Plan mode", channel: { kind: "flag", args: ["--permission-mode", "plan"] }, ...free },
    {
      ...ultrareview,
      channel: { kind: "subcommand", command: "claude", argv: ultrareviewArgv },
      dogfood: true,
      note: "re-verified on each vendor version bump",
    },
    { id: "resume", label: "Resume last session", channel: { kind: "flag", args: ["--continue"] }, ...free },
    fullAuto,
    {
      id: "strict-mcp-config",
      label: "Strict MCP config",
      channel: { kind: "flag", args: [] },
      modes: BOTH,
      parity: "invariant-guarded",
      gate: "refuse",
      note: "Blocked because ZOVA's control-plane tools must stay connected.",
    },
    {
      id: "system-prompt",
      label: "Append system prompt",
      channel: { kind: "flag", args: ["--append-system-prompt", "{args}"] },
      modes: ONE_SHOT,
      parity: "invariant-guarded",
      gate: "warn",
      arg: required("text"),
      note: "append only, whole-prompt --system-prompt (strips provenance) is withheld",
    },
    cloud,
  ],
  codex: [
    model,
    {
      ...effort,
      channel: field({ rawConfig: { model_reasoning_effort: "{arg}" } }),
      argValues: effortLevelsOf("codex"),
    },
    {
      id: "verbosity",
      label: "Output verbosity",
      channel: field({ rawConfig: { model_verbosity: "{arg}" } }),
      ...free,
      arg: required("level"),
    },
    { ...permissionMode, label: "Approval mode" },
    sandbox,
    {
      id: "plan",
      label: "Plan mode",
      channel: { kind: "promptPrefix", text: "/plan" },
      extraPatch: { sandbox: "read-only" },
      modes: ONE_SHOT,
      parity: "needs-work",
      gate: "none",
      dogfood: true,
      note: "/plan slash fidelity in exec mode un-verified; pairs with read-only sandbox",
    },
    {
      id: "review",
      label: "Review working tree",
      channel: { kind: "sessionSlash", command: "/review" },
      modes: ["interactive"],
      parity: "needs-work",
      gate: "fail-closed-interpose",
      dogfood: true,
      note: "interactive-only /review via the app-server session",
    },
    {
      id: "resume",
      label: "Resume last session",
      channel: { kind: "subcommand", command: "codex", argv: ["resume", "--last"] },
      modes: ONE_SHOT,
      parity: "needs-work",
      gate: "none",
      dogfood: true,
    },
    { ...fullAuto, label: "Full-auto (never ask)" },
  ],
  cursor: [
    { ...model, modes: ONE_SHOT },
    {
      ...sandbox,
      modes: ONE_SHOT,
      argValues: ["workspace-write", "full-access"],
      note: "read-only degrades (cursor supports enabled/disabled only)",
    },
    {
      id: "plan",
      label: "Plan mode",
      channel: { kind: "flag", args: ["--mode", "plan"] },
      ...free,
      modes: ONE_SHOT,
      dogfood: true,
    },
    {
      id: "review",
      label: "Review (ask)",
      channel: { kind: "promptPrefix", text: "review the working tree and report issues" },
      modes: ONE_SHOT,
      parity: "needs-work",
      gate: "none",
      dogfood: true,
      note: "no native /review, synthesised as a prompt prefix (no cursor session driver)",
    },
    {
      id: "resume",
      label: "Resume last session",
      channel: { kind: "flag", args: ["--resume"] },
      ...free,
      modes: ONE_SHOT,
    },
    {
      ...fullAuto,
      label: "Full-auto (--force)",
      modes: ONE_SHOT,
      note: "One-shot only; requires approval and stays inside ZOVA's sandbox.",
    },
    { ...cloud, label: "Cloud handoff (&)" },
  ],
  opencode: [],
  kiro: [],
  fake: [
    { ...model, modes: ONE_SHOT },
    { ...ultrareview, channel: { kind: "subcommand", argv: ultrareviewArgv } },
  ],
});
