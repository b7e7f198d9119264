import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";
import { VendorId } from "../vendors/vendor-id.ts";

/** The operator's consent for the agents of some vendors, one for each grantor. */
export const StandingConsent = z.strictObject({
  vendors: z.array(VendorId).min(1),
  scope: z.literal("machine"),
  grantedBy: z.string().min(1).max(100),
  expiresAt: IsoTime.nullable(),
});
export type StandingConsent = z.infer<typeof StandingConsent>;
