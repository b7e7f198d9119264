import { existsSync } from "node:fs";
import { join } from "node:path";
import {
  githubIdentityGateDoorMissing,
  githubIdentityGateDoorMissingWarning,
  githubIdentityGateMisconfigured,
} from "@zova/client/github-identity-gate";
import { readJsonFile } from "@zova/client/read-json-file";
import { z } from "zod";

const BuildConfig = z.object({ githubClientId: z.string().trim().min(1).optional().catch(undefined) });
type BuildConfig = z.infer<typeof BuildConfig>;

/** Takes over what the build in this directory was given, and tells when nobody can sign in though somebody meant to. */
export function adoptBuildConfig(builtDir: string, env: NodeJS.ProcessEnv = process.env): void {
  // Only a build that was given to people lies without its sources.
  const isPackaged = !existsSync(join(builtDir, "..", "main"));
  hydrateBakedEnv(env, readBakedBuildConfig({ isPackaged, resourcesPath: builtDir }));
  if (githubIdentityGateMisconfigured({ env, distributed: isPackaged })) {
    console.error(
      "[github-gate] RELEASE DEFECT: packaged build has no ZOVA_GITHUB_CLIENT_ID — the identity gate cannot arm and is DISABLED for this run.",
    );
  }
  if (githubIdentityGateDoorMissing({ env })) console.error(githubIdentityGateDoorMissingWarning("desktop"));
}

/** What a packaged build was given to run with. */
function readBakedBuildConfig(build: { isPackaged: boolean; resourcesPath: string }): BuildConfig {
  if (!build.isPackaged) return {};
  return readJsonFile(join(build.resourcesPath, "build-config.json"), BuildConfig) ?? {};
}

/** The environment wins over the build. */
function hydrateBakedEnv(env: NodeJS.ProcessEnv, { githubClientId }: BuildConfig): void {
  if (githubClientId && !env.ZOVA_GITHUB_CLIENT_ID?.trim()) env.ZOVA_GITHUB_CLIENT_ID = githubClientId;
}
