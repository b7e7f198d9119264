/*
 * Changes the crew, the fleet and what the window knows of the vendors' models. Crew edits derive
 * a whole new configuration from the present one and send it through saveCrew, which polls
 * afterwards and lets a failure reach the caller. Fleet and readiness failures are kept in the
 * state instead. Model lookups write one entry per vendor, which ends as the answer or as null.
 */
import {
  type CrewConfig,
  DEFAULT_CREW_CONFIG,
  type OrchestratorEffort,
  rememberOrchestratorPrefs,
  selectOrchestratorVendor,
} from "../../shared/crew-config.ts";
import { stepFleet } from "../../shared/fleet.ts";
import type { DesktopPreset } from "../../shared/presets.ts";
import type { ModelResolution, VendorModelCatalog } from "../../shared/requests.ts";
import { reasonOf } from "../reason-of.ts";
import type { AppState } from "./app-state.ts";
import { type App, applied } from "./create-app.ts";

/**
 * The defaults stand in before the first desktop state and when the settings hold no crew.
 */
export function crewOf({ desktop }: Pick<AppState, "desktop">): CrewConfig {
  return desktop?.settings.crew ?? DEFAULT_CREW_CONFIG;
}

export async function saveCrew(app: App, crew: CrewConfig): Promise<void> {
  await applied(app, app.zova.saveCrewConfig(crew));
}

export async function applyPreset(app: App, presetId: string): Promise<DesktopPreset> {
  const { preset } = await applied(app, app.zova.applyPreset(presetId));
  return preset;
}

export function seatOrchestrator(app: App, vendor: string): Promise<void> {
  return saveCrew(app, selectOrchestratorVendor(crewOf(app.state.get()), vendor));
}

export function setOrchestratorEffort(app: App, effort: OrchestratorEffort): Promise<void> {
  return saveCrew(app, rememberOrchestratorPrefs(crewOf(app.state.get()), { effort }));
}

export async function stepSeats({ zova, state, poll }: App, vendor: string, step: 1 | -1): Promise<void> {
  state.set({ fleetError: null });
  try {
    // Steps from the counts last polled, or from none when no fleet is known. The tick below runs
    // after a failure too, so the next step starts from what the desktop then reports.
    await zova.setFleet(stepFleet(state.get().desktop?.fleet?.counts ?? {}, vendor, step));
  } catch (error) {
    state.set({ fleetError: reasonOf(error, "Could not resize the fleet.") });
  }
  await poll.tick();
}

export async function recheckReadiness({ zova, state, poll }: App): Promise<void> {
  state.set({ readinessRefreshing: true, readinessRefreshError: null });
  try {
    // A falsy answer is thrown so that it ends in the same error text handling as a rejected call.
    if (!(await zova.refreshReadiness())) throw new Error("Provider checks are unavailable right now.");
  } catch (error) {
    state.set({ readinessRefreshError: reasonOf(error, "Could not re-check provider readiness.") });
  }
  await poll.tick();
  // Lowered only after the tick, so the refresh counts as running until the new readiness has been
  // read.
  state.set({ readinessRefreshing: false });
}

export async function loadModels({ zova, state }: App, vendor: string): Promise<void> {
  // Spreads the map as it is at the moment of writing; with a copy from the start, two vendors
  // loading together would erase each other's entries.
  const keep = (catalog: VendorModelCatalog | "loading" | null) =>
    state.set({ modelCatalogs: { ...state.get().modelCatalogs, [vendor]: catalog } });
  // A catalog already there stays in view during a reload. Only a missing one, or null from an
  // earlier failure, turns to "loading".
  if (!state.get().modelCatalogs[vendor]) keep("loading");
  keep(await zova.listVendorModels(vendor).catch(() => null));
}

/** Asks a vendor which model it would run; once, unless refreshed. */
export async function resolveModel({ zova, state }: App, vendor: string, refresh = false): Promise<void> {
  // Tests for the key, not its value, so "loading" and null count as asked. A second call during a
  // lookup returns at once, and a failed lookup is repeated only with `refresh`.
  if (!refresh && vendor in state.get().modelResolutions) return;
  const keep = (resolution: ModelResolution | "loading" | null) =>
    state.set({ modelResolutions: { ...state.get().modelResolutions, [vendor]: resolution } });
  keep("loading");
  keep(await zova.resolveVendorModel(vendor).catch(() => null));
}
