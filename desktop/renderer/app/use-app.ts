import { createContext, useContext, useSyncExternalStore } from "react";
import type { AppState } from "./app-state.ts";
import type { App } from "./create-app.ts";

const AppContext = createContext<App | null>(null);
export const AppProvider = AppContext.Provider;

export function useApp(): App {
  const app = useContext(AppContext);
  if (!app) throw new Error("This view belongs inside the window's root.");
  return app;
}

/** Follows one part of the state. `select` must answer a part as it stands there, never a new object. */
export function useAppState<Part>(select: (state: AppState) => Part): Part {
  const { state } = useApp();
  return useSyncExternalStore(state.subscribe, () => select(state.get()));
}
