import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";

/** Both members are always present: a reader takes a missing one for a broken heartbeat. */
export const RunnerHeartbeat = z.strictObject({
  live: z.boolean(),
  runner: z
    .strictObject({ host: z.string(), pid: z.int().positive(), incarnation: z.string(), lastSeenAt: IsoTime })
    .nullable(),
});
export type RunnerHeartbeat = z.infer<typeof RunnerHeartbeat>;
