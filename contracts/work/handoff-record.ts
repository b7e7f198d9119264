import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";

const Lane = z.strictObject({ key: z.string() });

/** A handoff as it is kept with its task. */
export const HandoffRecord = z.strictObject({
  id: z.string(),
  packetTitle: z.string(),
  packetBody: z.string(),
  /** The packet's JSON text. */
  packetJson: z.string(),
  /** "taken" once a later job goes on from it. */
  status: z.enum(["open", "taken"]),
  createdAt: IsoTime,
  fromLane: Lane,
  toLane: Lane.optional(),
});
export type HandoffRecord = z.infer<typeof HandoffRecord>;
