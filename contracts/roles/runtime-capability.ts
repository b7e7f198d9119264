/*
 * Lists what a runtime may be able to do, once as a record of flags and once as the names of those
 * flags, and describes its health.
 */
import { z } from "zod";

/** What an agent's runtime can do. */
export const RuntimeCapabilities = z.object({
  canStreamEvents: z.boolean(),
  canInterrupt: z.boolean(),
  canBackground: z.boolean(),
  supportsApprovals: z.boolean(),
  supportsWorktrees: z.boolean(),
});
export type RuntimeCapabilities = z.infer<typeof RuntimeCapabilities>;

/**
 * Derived from the flags, so a flag added above becomes a capability that roles can require.
 */
export const RuntimeCapability = RuntimeCapabilities.keyof();
export type RuntimeCapability = z.infer<typeof RuntimeCapability>;

export const RuntimeHealth = z.object({
  status: z.enum(["healthy", "degraded", "unavailable"]),
  details: z.array(z.string()),
});
export type RuntimeHealth = z.infer<typeof RuntimeHealth>;
