import { z } from "zod";

/** A secret: it goes from the desktop to the brain and nowhere else. */
export const GitHubCredential = z.strictObject({
  accessToken: z.string().min(1),
  refreshToken: z.string().min(1).optional(),
  expiresAt: z.string().optional(),
  refreshExpiresAt: z.string().optional(),
  login: z.string().min(1),
});
export type GitHubCredential = z.infer<typeof GitHubCredential>;

export const GitHubStatus = z.strictObject({
  /** Signing in with a device code is possible. */
  configured: z.boolean(),
  connected: z.boolean(),
  login: z.string().optional(),
  expiresAt: z.string().optional(),
});
export type GitHubStatus = z.infer<typeof GitHubStatus>;
