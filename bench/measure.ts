/** One line of the report. Ratios hold on noisy machines, so a limit is best given against a baseline of the same run. */
export interface Measure {
  name: string;
  value: number;
  unit: string;
  baseline?: { name: string; value: number };
  /** The most that value ÷ baseline, or the value itself when there is no baseline, may be. */
  most?: number;
}

export function median(samples: readonly number[]): number {
  const sorted = [...samples].sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
}

export async function millisecondsOf(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}
