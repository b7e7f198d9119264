const STEPS = [
  [1_000, "<1s"],
  [3_000, "1-3s"],
  [10_000, "3-10s"],
  [30_000, "10-30s"],
  [120_000, "30-120s"],
] as const;

/** A duration as coarse as usage events may tell it. */
export function durationBucket(milliseconds: number): string {
  return STEPS.find(([limit]) => milliseconds < limit)?.[1] ?? ">120s";
}
