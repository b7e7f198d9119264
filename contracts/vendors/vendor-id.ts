import { z } from "zod";

/** In registry order, which is the order of every list of vendors. */
export const VendorId = z.enum(["claude-code", "codex", "cursor", "opencode", "kiro", "fake"]);
export type VendorId = z.infer<typeof VendorId>;

export function isVendorId(value: unknown): value is VendorId {
  return VendorId.safeParse(value).success;
}
