import { join } from "node:path";
import { readJsonFile } from "@zova/client/read-json-file";
import { z } from "zod";

const BuildConfig = z.object({ githubClientId: z.string().trim().min(1).optional().catch(undefined) });
export type BuildConfig = z.infer<typeof BuildConfig>;

/** What a packaged build was given to run with. */
export function readBakedBuildConfig(build: { isPackaged: boolean; resourcesPath: string }): BuildConfig {
  if (!build.isPackaged) return {};
  return readJsonFile(join(build.resourcesPath, "build-config.json"), BuildConfig) ?? {};
}

/** The environment wins over the build. */
export function hydrateBakedEnv(env: NodeJS.ProcessEnv, { githubClientId }: BuildConfig): void {
  if (githubClientId && !env.ZOVA_GITHUB_CLIENT_ID?.trim()) env.ZOVA_GITHUB_CLIENT_ID = githubClientId;
}
