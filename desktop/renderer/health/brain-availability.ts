import { createContext, useContext } from "react";
import type { DesktopState } from "../../shared/desktop-state.ts";

const BrainAvailabilityContext = createContext<DesktopState | null>(null);
export const BrainAvailabilityProvider = BrainAvailabilityContext.Provider;

/** The desktop's state, null before the first read: for controls that depend on the brain being there. */
export function useBrainAvailability(): DesktopState | null {
  return useContext(BrainAvailabilityContext);
}
