/*
 * Shows the crew settings: the orchestrator's provider, model and effort, then a row for each
 * worker lane, the presets and a recheck of the providers. The panel holds no state of its own; it
 * draws `state` and hands changes to the callbacks. `Orchestrator` and `LaneDefaults` build a
 * whole new `CrewConfig` from the current one for `onSave`, and both get their model choices from
 * `modelOptions`. Seat steps, presets and rechecks go out through their own callbacks.
 */
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import { useId, useMemo } from "react";
import {
  type CrewConfig,
  isCrewLaneVendor,
  knownModelsForVendor,
  ORCHESTRATOR_EFFORTS,
  ORCHESTRATOR_VENDORS,
  rememberOrchestratorPrefs,
  selectOrchestratorVendor,
} from "../../shared/crew-config.ts";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { FLEET_VENDORS } from "../../shared/fleet.ts";
import { DESKTOP_PRESET_EFFORTS } from "../../shared/presets.ts";
import type { VendorModelCatalog } from "../../shared/requests.ts";
import { Label } from "../controls/fields.tsx";
import { Page, PageSection } from "../controls/page.tsx";
import { SegmentedControl } from "../controls/segmented-control.tsx";
import { Select } from "../controls/select.tsx";
import { effortWord } from "../vendors/effort-word.ts";
import { buildLaneStatuses } from "../vendors/lane-status.ts";
import { vendorSupportsEffortControl } from "../vendors/model-display.ts";
import { RecheckProviders } from "../vendors/recheck-providers.tsx";
import { LaneRow } from "./lane-row.tsx";
import { PresetButtons, type PresetButtonsProps } from "./preset-buttons.tsx";
import "./crew-panel.css";

export interface CrewPanelProps {
  state: DesktopState;
  /**
   * Used for the orchestrator only; without it, or with no models in it, the known models of the
   * vendor are offered.
   */
  modelCatalog: VendorModelCatalog | null;
  fleetError: string | null;
  readinessRefreshing: boolean;
  readinessRefreshError: string | null;
  /**
   * Takes the whole config with the change merged in, not just the changed part.
   */
  onSave: (crew: CrewConfig) => void;
  onStepSeats: (vendor: string, step: 1 | -1) => void;
  onRecheckReadiness: () => void;
  onApplyPreset: PresetButtonsProps["onApply"];
}

/** Who leads the chats, and how many workers of which vendor stand by. */
export function CrewPanel({ state, onSave, ...props }: CrewPanelProps) {
  const { settings, readiness, readinessMeta: meta, fleet } = state;
  // Rebuilt only when readiness, its meta or the fleet changes. `fleet` may be missing; counts and
  // agents are then undefined.
  const lanes = useMemo(
    () => buildLaneStatuses({ vendors: FLEET_VENDORS, readiness, meta, counts: fleet?.counts, agents: fleet?.agents }),
    [readiness, meta, fleet],
  );
  const { crew } = settings;
  return (
    <Page title="Crew" description="Who leads your sessions, and which agents it may put to work.">
      <PageSection title="Orchestrator">
        <Orchestrator crew={crew} catalog={props.modelCatalog} onSave={onSave} />
      </PageSection>
      <PageSection title="Workers">
        <ul className="crew-lanes">
          {lanes.map((lane) => (
            <LaneRow
              key={lane.vendor}
              lane={lane}
              online={state.online}
              onStep={(step) => props.onStepSeats(lane.vendor, step)}
            >
              {lane.state !== "missing" && isCrewLaneVendor(lane.vendor) && (
                <LaneDefaults vendor={lane.vendor} crew={crew} onSave={onSave} />
              )}
            </LaneRow>
          ))}
        </ul>
        <PresetButtons
          presets={settings.presets}
          leader={crew.orchestratorVendor}
          disabled={!state.online}
          onApply={props.onApplyPreset}
        />
        {props.fleetError && <p role="alert">{props.fleetError}</p>}
        <RecheckProviders
          meta={meta}
          checking={props.readinessRefreshing}
          fault={props.readinessRefreshError}
          onRecheck={props.onRecheckReadiness}
        />
      </PageSection>
    </Page>
  );
}

/**
 * What both editors need: `crew` is the base of each new config, so a stale one would undo other
 * changes.
 */
type Saves = { crew: CrewConfig; onSave: (crew: CrewConfig) => void };

/**
 * A new provider goes through `selectOrchestratorVendor`, model and effort through
 * `rememberOrchestratorPrefs`; each result is saved as the whole config.
 */
function Orchestrator({ crew, catalog, onSave }: Saves & { catalog: VendorModelCatalog | null }) {
  // Prefix for the label ids, which the select's button names in `aria-labelledby`.
  const id = useId();
  const vendor = crew.orchestratorVendor;
  // Renames each model's `id` to the `value` that a select option needs; undefined without a
  // catalog, which lets the default of `modelOptions` apply.
  const listed = catalog?.models.map(({ id: value, label }) => ({ value, label }));
  return (
    <div className="crew-choices">
      <div>
        <Label id={`${id}-vendor`}>Provider</Label>
        <Select
          aria-labelledby={`${id}-vendor`}
          value={vendor}
          options={ORCHESTRATOR_VENDORS.map((value) => ({ value, label: vendorLabel(value) }))}
          onValueChange={(next) => onSave(selectOrchestratorVendor(crew, next))}
        />
      </div>
      <div>
        <Label id={`${id}-model`}>Model</Label>
        <Select
          aria-labelledby={`${id}-model`}
          value={crew.orchestratorModel}
          options={modelOptions(vendor, crew.orchestratorModel, listed)}
          onValueChange={(model) => onSave(rememberOrchestratorPrefs(crew, { model }))}
        />
      </div>
      <div>
        <Label>Effort</Label>
        <SegmentedControl
          label="Effort"
          value={crew.orchestratorEffort}
          options={ORCHESTRATOR_EFFORTS.map((value) => ({ value, label: effortWord(value) }))}
          onValueChange={(effort) => onSave(rememberOrchestratorPrefs(crew, { effort }))}
        />
      </div>
    </div>
  );
}

/**
 * The effort select appears only for vendors with effort control; the model select is there for
 * each lane that gets here.
 */
function LaneDefaults({ vendor, crew, onSave }: Saves & { vendor: keyof CrewConfig["laneDefaults"] }) {
  const lane = crew.laneDefaults[vendor];
  // Copies at each level, so the other lanes and the lane's other settings survive: a new model
  // keeps the effort, and `crew` itself isn't changed.
  const save = (change: Partial<typeof lane>) =>
    onSave({ ...crew, laneDefaults: { ...crew.laneDefaults, [vendor]: { ...lane, ...change } } });
  return (
    <>
      <Select
        controlSize="sm"
        aria-label={`Model of ${vendorLabel(vendor)} workers`}
        value={lane.model}
        options={modelOptions(vendor, lane.model)}
        onValueChange={(model) => save({ model })}
      />
      {vendorSupportsEffortControl(vendor) && (
        <Select
          controlSize="sm"
          aria-label={`Effort of ${vendorLabel(vendor)} workers`}
          value={lane.effort}
          options={DESKTOP_PRESET_EFFORTS.map((value) => ({ value, label: `${effortWord(value)} effort` }))}
          onValueChange={(effort) => save({ effort: effort as typeof lane.effort })}
        />
      )}
    </>
  );
}

type ModelOption = { value: string; label: string };

/** What is chosen stays choosable, also when the vendor no longer lists it. */
function modelOptions(vendor: string, chosen: string, listed: readonly ModelOption[] = []): ModelOption[] {
  // An empty list counts as none and falls back to the known models, whose names serve as labels
  // too.
  const models = listed.length > 0 ? listed : knownModelsForVendor(vendor).map((value) => ({ value, label: value }));
  // Without this the select would find no match for the chosen model and show its placeholder.
  // With "c" chosen and "a" and "b" listed, the entries are the vendor's choice, c, a, b.
  const missing = chosen && !models.some(({ value }) => value === chosen) ? [{ value: chosen, label: chosen }] : [];
  return [{ value: "", label: `Let ${vendorLabel(vendor)} choose` }, ...missing, ...models];
}
