import type { BrainRuntime } from "./brain-health.ts";

const LOST_BUNDLES = ["moved", "replaced", "missing"];
/** Only these versions are read from the program's own files; others may differ without harm. */
const PROVEN_VERSIONS = ["app-bundle-plist", "staged-cli-manifest"];

/** Why this desktop must not work with a running brain; undefined when it may. */
export function adoptionRefusal(runtime: BrainRuntime, appVersion: string | undefined): string | undefined {
  const { version, bundlePath, bundleState, versionSource } = runtime;
  if (bundlePath?.includes(".retired-")) return "retired bundle";
  if (bundleState && LOST_BUNDLES.includes(bundleState)) return `bundle ${bundleState}`;
  const proven = versionSource !== undefined && PROVEN_VERSIONS.includes(versionSource);
  if (proven && version && appVersion && version !== appVersion) return `version ${version} differs from ${appVersion}`;
  return undefined;
}
