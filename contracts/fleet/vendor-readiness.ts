/*
 * Describes whether a vendor's command line tool can be used: installed, signed in and within its
 * quota. `authenticated` may be null, so it has three values to handle.
 */
import { z } from "zod";

/**
 * `kind` is optional in every state, so even "exhausted" may come without it.
 */
export const VendorQuota = z.strictObject({
  state: z.enum(["ready", "limited", "exhausted"]),
  kind: z.enum(["usage_limit", "rate_limit", "overloaded", "billing"]).optional(),
  observedAt: z.string(),
  /** As the vendor stated it; may be no readable time. */
  resetsAt: z.string().optional(),
});

export const VendorReadiness = z.strictObject({
  vendor: z.string(),
  installed: z.boolean(),
  authenticated: z.boolean().nullable(),
  authState: z.string(),
  credentialMethod: z.enum(["vendor-login", "api-key", "custom-provider", "local-provider"]).optional(),
  detail: z.string(),
  fixHint: z.string().optional(),
  cliVersion: z.string().nullable(),
  quota: VendorQuota.optional(),
});
export type VendorReadiness = z.infer<typeof VendorReadiness>;
