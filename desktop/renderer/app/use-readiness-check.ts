import { recheckReadiness } from "./crew-actions.ts";
import { useApp, useAppState } from "./use-app.ts";

/** The way to look at the agents' sign-ins anew, for every view that offers it. */
export function useReadinessCheck() {
  const app = useApp();
  return {
    readinessRefreshing: useAppState((state) => state.readinessRefreshing),
    readinessRefreshError: useAppState((state) => state.readinessRefreshError),
    onRecheckReadiness: () => void recheckReadiness(app),
  };
}
