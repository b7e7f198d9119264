import type { Coordinates, Rebase } from "@zova/client/api-client";
import { createRunnerRuntimeClient, type RunnerRuntimeClient } from "@zova/client/runner-runtime";

export interface RunnerCoords {
  apiBase: string;
  agentToken: string | undefined;
}

/** Where the brain is now and with which token it hears this runner: a restarted brain has a new one. */
export function createRunnerCoords(start: RunnerCoords, rebase: Rebase | undefined) {
  let coords = start;
  return {
    current: () => coords,
    /** For the API client, which calls it when the brain no longer answers it. */
    async rebase(): Promise<Coordinates | undefined | null> {
      const moved = await rebase?.();
      if (moved) coords = { apiBase: moved.baseUrl, agentToken: moved.apiToken ?? coords.agentToken };
      return moved;
    },
  };
}

/** Reports that follow the brain by themselves: the next one after a failure goes to where it is then. */
export function createLiveRunnerRuntimeClient({
  current,
  rebase,
}: ReturnType<typeof createRunnerCoords>): Pick<RunnerRuntimeClient, "observe"> {
  return {
    async observe(lease) {
      try {
        return await createRunnerRuntimeClient(current()).observe(lease);
      } catch (error) {
        await rebase();
        throw error;
      }
    },
  };
}
