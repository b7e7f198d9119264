/** How dear a lane is, from 0 to 1. */
export function formatCostOrdinalLabel(ordinal: number, note = "cost accounting not yet metered"): string {
  const cost = Math.min(1, Math.max(0, ordinal));
  const tier = cost <= 0.25 ? "low" : cost <= 0.55 ? "mid" : "high";
  return `cost · ${tier} (${cost.toFixed(1)}) · ${note}`;
}
