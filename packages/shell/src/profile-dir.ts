import { createHash } from "node:crypto";
import { join } from "node:path";

/** Ubuntu's Chromium is a snap, which can't write to hidden folders: there the profile lies in the snap's own. */
export function profileDirFor(chromium: string, profileDir: string, home: string): string {
  if (!chromium.startsWith("/snap/")) return profileDir;
  const name = createHash("sha256").update(profileDir).digest("hex").slice(0, 16);
  return join(home, "snap/chromium/common/zova", name);
}
