/*
 * Judges from a terminal's last output whether a tool is waiting for a permission. A manifest
 * lists phrases by vendor, and a schema checks it before use. One manifest at a time is in force
 * for the whole module, the bundled one at first, and loading another changes the answer of each
 * later `looksLikePermissionPrompt` call. Matching is a plain search for phrases, so ordinary
 * output that quotes one counts as well.
 */
import { z } from "zod";

/** Only the end of a terminal's output is searched. */
export const PERMISSION_HEURISTIC_WINDOW_CHARS = 4000;

const NEWEST_VERSION = 1;
/**
 * The entry for vendors that have none of their own.
 */
const EVERY_VENDOR = "*";

/** Phrases that a tool shows while it waits for a permission, by vendor. The operator may keep a list of their own. */
export const PermissionPromptManifest = z.strictObject({
  version: z.int().min(1),
  vendors: z
    .record(
      z.string().min(1).max(64),
      z.strictObject({ permissionPrompts: z.array(z.string().min(2).max(200)).max(64).default([]) }),
    )
    .refine((vendors) => Object.keys(vendors).length <= 32, "too many vendors"),
});
export type PermissionPromptManifest = z.infer<typeof PermissionPromptManifest>;

export const BUNDLED_DETECTION_MANIFEST: PermissionPromptManifest = {
  version: 1,
  vendors: {
    [EVERY_VENDOR]: {
      permissionPrompts: [
        "(y/n)",
        "[y/n]",
        "do you want to proceed",
        "do you want to continue",
        "do you want to allow",
        "do you want to make this edit",
        "press enter to continue",
        "do you trust the files",
        "do you trust the authors",
        "do you trust the workspace",
        "allow this action",
        "allow this command",
        "allow this tool",
        "allow this change",
        "grant access",
        'type "yes" to confirm',
        "type 'yes' to confirm",
      ],
    },
  },
};

export interface ManifestRead {
  manifest: PermissionPromptManifest;
  source: "bundled" | "local";
  /** Why the given one isn't used. */
  refused?: string;
}

/**
 * Null and undefined mean that no manifest was given, which is no refusal. Other input either fits
 * or gives the bundled manifest with a reason.
 */
export function readDetectionManifest(raw: unknown): ManifestRead {
  const bundled = { manifest: BUNDLED_DETECTION_MANIFEST, source: "bundled" } as const;
  if (raw === null || raw === undefined) return bundled;
  const read = PermissionPromptManifest.safeParse(raw);
  if (!read.success) {
    // Only the first issue is reported, with its path: a version of 0 names `version`. An issue
    // with the manifest as a whole has an empty path and reads `root`.
    const [issue] = read.error.issues;
    const where = issue ? ` (${issue.path.join(".") || "root"}: ${issue.message})` : "";
    return {
      ...bundled,
      refused: `manifest does not fit ZOVA's detection schema${where}; using the built-in patterns`,
    };
  }
  const { version } = read.data;
  // The schema sets no upper limit on the version, so a well-formed but newer manifest is caught
  // here and gets a reason of its own.
  if (version > NEWEST_VERSION) {
    const refused = `manifest version ${version} is newer than this ZOVA build understands (${NEWEST_VERSION}); using the built-in patterns`;
    return { ...bundled, refused };
  }
  return { manifest: read.data, source: "local" };
}

let inForce: ManifestRead = readDetectionManifest(null);

/** Takes a manifest for this window; a refused one leaves what is in force. */
export function loadDetectionManifest(raw: unknown): Pick<ManifestRead, "source" | "refused"> {
  const read = readDetectionManifest(raw);
  // A refusal only adds its reason, so `source` still tells of the manifest in use: version 2
  // after a good local one gives `local` with a refusal. An accepted manifest replaces the whole
  // record and so clears an earlier refusal. Null matches neither branch and changes nothing.
  if (read.refused) inForce = { ...inForce, refused: read.refused };
  else if (read.source === "local") inForce = read;
  const { source, refused } = inForce;
  return refused ? { source, refused } : { source };
}

export function resetDetectionManifest(): void {
  inForce = readDetectionManifest(null);
}

export function looksLikePermissionPrompt(text: string, vendorId?: string): boolean {
  const end = text.slice(-PERMISSION_HEURISTIC_WINDOW_CHARS);
  return matchesPermissionPrompt(end, detectionPatternsFor(inForce.manifest, vendorId));
}

/** A vendor's own phrases stand in place of the common ones. */
export function detectionPatternsFor(
  { vendors }: PermissionPromptManifest,
  vendorId = EVERY_VENDOR,
): readonly string[] {
  // `hasOwn` keeps an id such as `toString` from finding an inherited member. An entry with an
  // empty list still replaces the common phrases, so nothing is detected for that vendor.
  const entry = Object.hasOwn(vendors, vendorId) ? vendors[vendorId] : vendors[EVERY_VENDOR];
  return entry?.permissionPrompts ?? [];
}

export function matchesPermissionPrompt(text: string, phrases: readonly string[]): boolean {
  const lowered = text.toLowerCase();
  return phrases.some((phrase) => {
    // The schema measures a phrase before trimming, so one of two spaces passes it. It has to be
    // skipped here, because every text includes the empty string.
    const wanted = phrase.trim().toLowerCase();
    return wanted !== "" && lowered.includes(wanted);
  });
}
