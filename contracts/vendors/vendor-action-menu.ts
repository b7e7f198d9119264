/*
 * Turns the table of vendor actions into flat menu rows for one run mode. The builder first picks
 * the vendors, then filters the actions of each, and last joins to every row the vendor's label,
 * its readiness and a chip. A blocked action still gets its row, so that the menu can say why it
 * can't be had. No state is kept between calls.
 */
import type { VendorReadiness } from "../fleet/vendor-readiness.ts";
import { VENDOR_ACTIONS, type VendorAction, type VendorRunMode } from "./vendor-actions.ts";
import { VendorId } from "./vendor-id.ts";
import { sessionCapability, vendorLabel } from "./vendor-sets.ts";

export interface VendorActionMenuEntry extends Pick<VendorAction, "label" | "parity" | "gate" | "note"> {
  actionId: string;
  vendor: VendorId;
  vendorLabel: string;
  /** The word behind the slash. */
  command: string;
  dogfood: boolean;
  /** In a word or two, whether the action can be had. */
  chip: string;
  ready: boolean;
}

/**
 * Leaving "none" out of the key type makes the compiler ask for a chip whenever another gate is
 * added.
 */
const gateChips: Record<Exclude<VendorAction["gate"], "none">, string> = {
  refuse: "blocked",
  "egress-gate": "needs egress approval",
  "dispatch-gate": "needs approval",
  warn: "review",
  "fail-closed-interpose": "needs approval",
};
const parityChips: Record<VendorAction["parity"], string> = {
  clean: "available",
  "needs-work": "limited",
  "invariant-guarded": "needs approval",
};

/**
 * The gate has the first word and parity counts only when the gate is "none". So "system-prompt",
 * gated "warn", reads "review" although its parity alone would give "needs approval".
 */
export function actionChip({ gate, parity, dogfood }: VendorAction): string {
  const chip = gate === "none" ? parityChips[parity] : gateChips[gate];
  return dogfood ? `${chip} \u26A0` : chip;
}

/** Before anything was checked, each vendor counts as ready. */
export function vendorReady(vendor: string, readiness?: readonly VendorReadiness[] | null): boolean {
  if (!readiness) return true;
  // A vendor without a row isn't ready, so an empty list makes every vendor unready, unlike an
  // absent one.
  return readiness.some((row) => row.vendor === vendor && row.installed && row.authenticated === true);
}

export interface VendorActionMenuOptions {
  mode?: VendorRunMode;
  /** One vendor only. */
  vendor?: string;
  readiness?: readonly VendorReadiness[] | null;
  includeFake?: boolean;
  includeHidden?: boolean;
  /** One action only. */
  actionId?: string;
}

export function buildVendorActionMenu({
  mode = "one-shot",
  vendor: only,
  readiness,
  includeFake = false,
  includeHidden = false,
  actionId,
}: VendorActionMenuOptions = {}): VendorActionMenuEntry[] {
  // Without a wanted vendor each id is compared with itself and passes. "fake" needs `includeFake`
  // even when it is asked for by name.
  const vendors = VendorId.options.filter((id) => (only ?? id) === id && (includeFake || id !== "fake"));
  return vendors.flatMap((vendor) => {
    const canSend = sessionCapability(vendor).canSend;
    const offered = VENDOR_ACTIONS[vendor].filter(
      (action) =>
        action.modes.includes(mode) &&
        (includeHidden || !action.hidden) &&
        (actionId ?? action.id) === action.id &&
        (canSend || action.channel.kind !== "sessionSlash"),
    );
    const ready = vendorReady(vendor, readiness);
    return offered.map((action) => ({
      actionId: action.id,
      vendor,
      vendorLabel: vendorLabel(vendor),
      command: action.id,
      label: action.label,
      parity: action.parity,
      gate: action.gate,
      dogfood: action.dogfood ?? false,
      chip: actionChip(action),
      ready,
      ...(action.note && { note: action.note }),
    }));
  });
}
