import { fetchLocal } from "@zova/client/fetch-local";
import { parseJson } from "@zova/client/parse-json";
import { z } from "zod";

const PROBE_TIMEOUT_MS = 1000;

const BrainRuntime = z.object({
  version: z.string().optional(),
  bundlePath: z.string().optional(),
  bundleState: z.string().optional(),
  versionSource: z.string().optional(),
});
/** What a running brain says of the program that it was started from. */
export type BrainRuntime = z.infer<typeof BrainRuntime>;

const HealthReply = z.object({ runtime: BrainRuntime.default({}) });

export interface BrainHealth {
  /** Undefined when the brain is healthy but its reply makes no sense. */
  runtime: BrainRuntime | undefined;
}

/** Undefined unless a brain answers that it is ready. No credentials go along. */
export async function probeBrainHealth(base: string): Promise<BrainHealth | undefined> {
  try {
    const signal = AbortSignal.timeout(PROBE_TIMEOUT_MS);
    const reply = await fetchLocal(`${base}/health`, { method: "GET", headers: {}, redirect: "error", signal });
    return reply.ok ? { runtime: HealthReply.safeParse(parseJson(await reply.text())).data?.runtime } : undefined;
  } catch {
    return undefined;
  }
}
