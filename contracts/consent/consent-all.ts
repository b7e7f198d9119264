import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";

export const ConsentActor = z.strictObject({
  surface: z.enum(["desktop", "cli", "mcp-seat"]),
  vendor: z.string().optional(),
  jobId: z.string().optional(),
});
export type ConsentActor = z.infer<typeof ConsentActor>;

/** "Approve all agents": covers commands of child agents, never merges, ships or other gates. */
export const ConsentAllStatus = z.strictObject({
  enabled: z.boolean(),
  lastFlip: z.strictObject({ actor: ConsentActor, at: IsoTime }).nullable(),
  source: z.enum(["default", "operator", "env"]),
});
export type ConsentAllStatus = z.infer<typeof ConsentAllStatus>;
