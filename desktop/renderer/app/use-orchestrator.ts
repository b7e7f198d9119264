/*
 * Gathers what a chat's agent menu shows and does into one object: provider, effort, models,
 * readiness and crew lanes. Values come from the shared store, except the crew lanes, which this
 * hook holds itself and fills on request. The handlers go through the crew actions, with failures
 * of seat and effort changes shown as notices.
 */
import { orchestratorReadinessIssue, readyOrchestratorFallback } from "@zova/contracts/vendors/orchestrator-readiness";
import { useMemo, useState } from "react";
import type { CrewLaneCost } from "../chat/agent-config-menu.tsx";
import { crewOf, loadModels, resolveModel, seatOrchestrator, setOrchestratorEffort } from "./crew-actions.ts";
import { navigate } from "./navigation.ts";
import { showFailure } from "./notices.ts";
import { chooseModel } from "./turn-actions.ts";
import { useApp, useAppState } from "./use-app.ts";
import { useModelCatalog } from "./use-model-catalog.ts";
import { useReadinessCheck } from "./use-readiness-check.ts";

/** Who runs the turns: for all chats, but for this one's own model. */
export function useOrchestrator(chatId: string, model: string | null) {
  const app = useApp();
  // `crewOf` serves as a selector, so it must answer the same object as long as the state is the
  // same.
  const crew = useAppState(crewOf);
  const vendor = crew.orchestratorVendor;
  const { catalog, loading } = useModelCatalog(vendor);
  // The entry may be the string "loading"; below it is split in two, so that "loading" gives a
  // null resolution with `modelResolving` true, and a missing entry gives undefined with false.
  const resolution = useAppState((state) => state.modelResolutions[vendor]);
  const readiness = useAppState((state) => state.desktop?.readiness ?? null);
  const readinessMeta = useAppState((state) => state.desktop?.readinessMeta);
  const [crewLanes, setCrewLanes] = useState<readonly CrewLaneCost[]>([]);

  const seat = (next: string) =>
    void showFailure(app, seatOrchestrator(app, next), "The Mission provider could not be changed");
  const readCrewLanes = async () => {
    // A failed call becomes null and is treated like a plan that isn't "ok": the lanes read last
    // stay on show.
    const plan = await app.zova.crewRoles(chatId).catch(() => null);
    if (plan?.status === "ok") setCrewLanes(plan.lanes);
  };
  return {
    orchestratorVendor: vendor,
    orchestratorEffort: crew.orchestratorEffort,
    model,
    defaultModel: crew.orchestratorModel || null,
    modelCatalog: catalog,
    modelCatalogLoading: loading,
    modelResolution: resolution === "loading" ? null : resolution,
    modelResolving: resolution === "loading",
    readiness,
    readinessMeta,
    ...useReadinessCheck(),
    orchestratorReadinessIssue: useMemo(() => orchestratorReadinessIssue(readiness, vendor), [readiness, vendor]),
    fallbackOrchestratorVendor: readyOrchestratorFallback(readiness, vendor),
    onUseFallbackOrchestrator: seat,
    onSetOrchestratorVendor: seat,
    // Unlike the provider and the effort, this is kept in the conversation of `chatId` alone, and
    // the outcome is written among its live lines.
    onSetModel: (next: string | null) => chooseModel(app, chatId, next),
    onSetOrchestratorEffort: (effort: typeof crew.orchestratorEffort) =>
      void showFailure(app, setOrchestratorEffort(app, effort), "The effort could not be changed"),
    onRequestModelCatalog: () => {
      void loadModels(app, vendor);
      void resolveModel(app, vendor, true);
    },
    onRequestModelResolution: () => void resolveModel(app, vendor),
    crewLanes,
    onRefreshCrewLanes: () => void readCrewLanes(),
    onConfigureAgents: () => navigate(app, "crew"),
  };
}
