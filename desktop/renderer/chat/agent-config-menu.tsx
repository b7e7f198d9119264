/*
 * Draws the popover that shows and changes who runs a chat. The values and the refreshed data come
 * in as props, and a choice goes out through a callback, so the component keeps just whether it is
 * open and which view shows. Opening lands on the root view, whose rows lead to the provider,
 * model and effort views; a choice there reports to the caller and goes back to the root. The
 * model in force ties the views together: it names the trigger and decides which efforts are
 * offered.
 */
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import { coordinatorVendorIds, vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import { type ReactNode, useEffect, useRef, useState } from "react";
import type { OrchestratorEffort } from "../../shared/crew-config.ts";
import type { ReadinessMeta } from "../../shared/desktop-state.ts";
import type { ModelResolution, VendorModelCatalog } from "../../shared/requests.ts";
import { Button } from "../controls/button.tsx";
import { ChevronGlyph, TickGlyph } from "../controls/icons.tsx";
import { Popover } from "../controls/popover.tsx";
import { formatCostOrdinalLabel } from "../vendors/cost-label.ts";
import { effortWord } from "../vendors/effort-word.ts";
import { buildLaneStatus, type LaneStatus } from "../vendors/lane-status.ts";
import {
  modelDisplay,
  vendorChoiceLabel,
  vendorSupportsEffortControl,
  vendorSupportsModelControl,
} from "../vendors/model-display.ts";
import { VendorIcon } from "../vendors/vendor-icon.tsx";
import "./agent-config-menu.css";

/** What a lane costs, in the crew's own measure. */
export interface CrewLaneCost {
  vendor: string;
  /**
   * Wins over `cost` where a lane has both; costLabelOf falls back to `cost` when this one is
   * missing.
   */
  costOrdinal?: number;
  cost?: number;
}

/**
 * The menu keeps no copy of these values. A choice shows up as selected once the caller passes the
 * changed value back in.
 */
export interface AgentConfigMenuProps {
  vendor: string;
  /** This chat's own model. */
  model: string | null;
  /** The crew's. */
  defaultModel: string | null;
  effort: OrchestratorEffort;
  /**
   * While this is null the model view offers the default choice alone, and the effort view falls
   * back to COMMON_EFFORTS.
   */
  catalog: VendorModelCatalog | null;
  catalogLoading: boolean;
  modelResolution: ModelResolution | null;
  modelResolving: boolean;
  /**
   * Null counts the same as a list without the vendor: its lane status is built from an undefined
   * readiness.
   */
  readiness: readonly VendorReadiness[] | null;
  readinessMeta?: ReadinessMeta;
  crewLanes: readonly CrewLaneCost[];
  crewCostNotice?: string | null;
  disabled: boolean;
  onChangeVendor: (vendor: string) => void;
  /**
   * Null gives up the chat's own model, so that the crew's default or the provider's choice
   * applies again.
   */
  onChangeModel: (model: string | null) => void;
  onChangeEffort: (effort: OrchestratorEffort) => void;
  onOpen?: () => void;
  /**
   * Runs on pointer enter and on focus of the trigger, before any click, so it can be called many
   * times without the menu being opened.
   */
  onRequestModelResolution?: () => void;
  onRefreshReadiness?: () => void;
  onRefreshCrewLanes?: () => void;
  /**
   * Without it the root view has no row for configuring agents.
   */
  onConfigureAgents?: () => void;
}

type View = "root" | "provider" | "model" | "effort";
type CatalogModel = VendorModelCatalog["models"][number];

/**
 * Offered when no model is in force, or when the one in force lists no efforts of its own.
 */
const COMMON_EFFORTS = ["low", "medium", "high"];
/**
 * Lane states that may be picked. A lane whose check is still running or hasn't begun counts too,
 * so a slow check doesn't block the choice.
 */
const CHOOSABLE = new Set(["ready", "ready-byok", "checking", "unchecked"]);

/** Who runs the chat: its provider and effort for all chats, its model for this one. */
export function AgentConfigMenu(props: AgentConfigMenuProps) {
  const { vendor, disabled, modelResolution, modelResolving, onRequestModelResolution } = props;
  const [open, setOpen] = useState(false);
  const [view, setView] = useState<View>("root");

  // Gives the trigger its label and the effort view its list, so both follow the same model.
  const current = currentModel(props);
  // Kept apart from the explicit model because the model view needs it without one: its default
  // row tells what runs when nothing is picked.
  const run = { vendor, resolution: modelResolution, resolving: modelResolving };
  const display = modelDisplay({ ...run, explicitModel: current?.label });
  const effort = effortWord(props.effort);

  // Both opening and closing put the view back to the root, so the menu doesn't reopen in the
  // middle of a choice. The refreshes are asked for on opening only.
  const change = (opens: boolean) => {
    setOpen(opens);
    setView("root");
    if (!opens) return;
    props.onOpen?.();
    props.onRefreshReadiness?.();
    props.onRefreshCrewLanes?.();
  };
  const back = () => setView("root");

  // The row that opened a view goes with it, and the focus would be lost.
  const rows = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each view takes the focus once.
  useEffect(() => {
    rows.current?.querySelector<HTMLElement>('[aria-pressed="true"], .agent-menu__row:enabled')?.focus();
  }, [open, view]);

  return (
    <Popover
      open={open}
      onOpenChange={change}
      label="Agent configuration"
      align="end"
      className="agent-menu"
      trigger={(attributes) => (
        <Button
          {...attributes}
          size="sm"
          variant="ghost"
          className="agent-menu__trigger"
          disabled={disabled}
          title={`Agent provider, model, and effort — ${display.title}`}
          onPointerEnter={onRequestModelResolution}
          onFocus={onRequestModelResolution}
        >
          <span className="visually-hidden">
            {`${vendorLabel(vendor)} · ${display.resolved ? display.compact : "model chosen by the provider"} · ${effort}`}
          </span>
          <span className="agent-menu__current" aria-hidden="true">
            <VendorIcon vendor={vendor} size={13} />
            <span className="agent-menu__model">{display.compact}</span>
            <span className="agent-menu__effort">{effort}</span>
            <ChevronGlyph size={11} />
          </span>
        </Button>
      )}
    >
      <div ref={rows}>
        {view === "root" && (
          <>
            <SettingRow name="Provider" value={vendorLabel(vendor)} onOpen={() => setView("provider")} />
            {vendorSupportsModelControl(vendor) && (
              <SettingRow name="Model" value={display.text} title={display.title} onOpen={() => setView("model")} />
            )}
            {vendorSupportsEffortControl(vendor) && (
              <SettingRow name="Effort" value={effort} onOpen={() => setView("effort")} />
            )}
            {props.catalogLoading ? (
              <p className="agent-menu__note">Loading models…</p>
            ) : (
              props.catalog?.source === "cli" && <p className="agent-menu__note">Models from {vendorLabel(vendor)}</p>
            )}
            {props.onConfigureAgents && (
              <button
                type="button"
                className="agent-menu__row agent-menu__configure"
                onClick={() => {
                  // Closes through `change`, which resets the view as well, before the caller's
                  // handler takes over.
                  change(false);
                  props.onConfigureAgents?.();
                }}
              >
                Configure agents…
              </button>
            )}
          </>
        )}
        {view === "provider" && <ProviderView {...props} onBack={back} />}
        {view === "model" && (
          <ModelView
            {...props}
            defaultLabel={vendorChoiceLabel(vendor, modelDisplay(run))}
            title={modelDisplay(run).title}
            onBack={back}
          />
        )}
        {view === "effort" && (
          <ChoiceView title="Effort" onBack={back}>
            {(current?.efforts.length ? current.efforts : COMMON_EFFORTS).map((choice) => (
              <Choice
                key={choice}
                selected={choice === props.effort}
                onChoose={() => {
                  // The choice is a plain string from the catalogue or from COMMON_EFFORTS. The
                  // cast checks nothing at run time, so both lists have to hold values that the
                  // caller accepts.
                  props.onChangeEffort(choice as OrchestratorEffort);
                  back();
                }}
              >
                {effortWord(choice)}
              </Choice>
            ))}
            <p className="agent-menu__note">Higher effort uses limits faster.</p>
          </ChoiceView>
        )}
      </div>
    </Popover>
  );
}

/**
 * Makes one lane for each coordinator vendor, in the order that coordinatorVendorIds gives. A
 * vendor without a readiness row still gets its lane.
 */
function ProviderView(props: AgentConfigMenuProps & { onBack: () => void }) {
  const lanes = coordinatorVendorIds().map((vendor) =>
    buildLaneStatus({
      vendor,
      readiness: props.readiness?.find((row) => row.vendor === vendor),
      meta: props.readinessMeta,
    }),
  );
  return (
    <ChoiceView title="Provider" onBack={props.onBack}>
      {lanes.map((lane) => (
        <ProviderChoice
          key={lane.vendor}
          lane={lane}
          costLabel={costLabelOf(props, lane.vendor)}
          selected={lane.vendor === props.vendor}
          onSelect={() => {
            // Runs for the provider already in use too, since its row stays enabled; the caller
            // then gets the same vendor again.
            props.onChangeVendor(lane.vendor);
            props.onBack();
          }}
        />
      ))}
    </ChoiceView>
  );
}

export interface ProviderChoiceProps {
  lane: LaneStatus;
  costLabel: string | null;
  selected: boolean;
  onSelect: () => void;
}

/**
 * Exported with a finished lane and cost label as its input, so it needs neither the menu's props
 * nor its state.
 */
export function ProviderChoice({ lane, costLabel, selected, onSelect }: ProviderChoiceProps) {
  // The provider in use stays enabled in whatever state it is; the others need a state from
  // CHOOSABLE.
  const enabled = selected || CHOOSABLE.has(lane.state);
  // What needs doing comes before what it costs. A lane that needs attention but has no action
  // shows its detail, and the cost label appears only when there is neither attention nor action.
  const note = lane.needsAttention || lane.action ? (lane.action ?? lane.detail) : costLabel;
  return (
    <Choice selected={selected} disabled={!enabled} title={lane.detail} onChoose={onSelect}>
      <span className="agent-menu__provider">
        <VendorIcon vendor={lane.vendor} />
        {lane.label} · <span data-tone={lane.tone}>{lane.chip}</span>
      </span>
      {note && <span className="agent-menu__hint">{note}</span>}
    </Choice>
  );
}

/**
 * The first row stands for null and the catalogue's models follow. A chat model that the catalogue
 * doesn't list leaves all rows unselected.
 */
function ModelView(props: AgentConfigMenuProps & { defaultLabel: string; title: string; onBack: () => void }) {
  const { model, defaultModel, catalog, effort, onBack } = props;
  // Looked up by provider, so the one note below the list holds for all its models.
  const cost = costLabelOf(props, props.vendor);
  // Changing the model may change the effort with it. With "medium" set, a model that takes "low"
  // and "high" and names no default makes effortFor return "low", and that is reported after the
  // model. Null leaves the effort alone.
  const choose = (chosen: CatalogModel | null) => {
    props.onChangeModel(chosen?.id ?? null);
    const suited = chosen ? effortFor(chosen, effort) : effort;
    // An effort that stays the same isn't reported, which spares the caller a needless change.
    if (suited !== effort) props.onChangeEffort(suited as OrchestratorEffort);
    onBack();
  };
  return (
    <ChoiceView title="Model" onBack={onBack}>
      <Choice selected={model === null} title={props.title} onChoose={() => choose(null)}>
        {defaultModel ? `Crew default · ${defaultModel}` : props.defaultLabel}
      </Choice>
      {catalog?.models.map((offered) => (
        <Choice key={offered.id} selected={offered.id === model} onChoose={() => choose(offered)}>
          {offered.label}
        </Choice>
      ))}
      {cost && <p className="agent-menu__note">{cost}</p>}
    </ChoiceView>
  );
}

/**
 * The arrow is hidden from screen readers, so the button is read as its name and value.
 */
function SettingRow(props: { name: string; value: string; title?: string; onOpen: () => void }) {
  return (
    <button type="button" className="agent-menu__row" title={props.title} onClick={props.onOpen}>
      <span className="agent-menu__name">{props.name}</span>
      <span className="agent-menu__value">{props.value}</span>
      <span aria-hidden="true">›</span>
    </button>
  );
}

/**
 * The frame that the three choice views share. Its back button has neither the row class nor
 * `aria-pressed`, so the focus effect in AgentConfigMenu passes over it and lands among the
 * choices.
 */
function ChoiceView({ title, onBack, children }: { title: string; onBack: () => void; children: ReactNode }) {
  return (
    <>
      <header className="agent-menu__head">
        <button type="button" className="agent-menu__back" aria-label="Back" onClick={onBack}>
          ‹
        </button>
        {title}
      </header>
      {children}
    </>
  );
}

interface ChoiceProps {
  selected: boolean;
  disabled?: boolean;
  title?: string;
  onChoose: () => void;
  children: ReactNode;
}

/**
 * The row class and `aria-pressed` do more than style and announce: AgentConfigMenu finds the
 * element to focus by them, so renaming either here means changing that selector too.
 */
function Choice({ selected, disabled, title, onChoose, children }: ChoiceProps) {
  return (
    <button
      type="button"
      className="agent-menu__row agent-menu__choice"
      aria-pressed={selected}
      disabled={disabled}
      title={title}
      onClick={onChoose}
    >
      <span className="agent-menu__label">{children}</span>
      {selected && <TickGlyph size={13} />}
    </button>
  );
}

/** The model in force, known to the catalogue or not; null when the vendor picks. */
function currentModel({ model, defaultModel, catalog }: AgentConfigMenuProps): CatalogModel | null {
  // Only a missing model falls through to the crew's. An empty string doesn't, and the next line
  // then treats it as no model at all.
  const id = model ?? defaultModel;
  if (!id) return null;
  // An id that the catalogue lacks, or that came before the catalogue loaded, serves as its own
  // label. Its empty effort list makes the effort view use COMMON_EFFORTS.
  return catalog?.models.find((offered) => offered.id === id) ?? { id, label: id, efforts: [] };
}

/** The model's own default, else the effort as it is where the model takes it, else the first that it takes. */
function effortFor({ efforts, defaultEffort }: CatalogModel, effort: string): string {
  // The default wins even over an effort that the model would take: with "high" set and a default
  // of "medium", the result is "medium". A default missing from the model's own list is ignored.
  if (defaultEffort && efforts.includes(defaultEffort)) return defaultEffort;
  // An empty list ends at "medium", whatever the effort was.
  return efforts.includes(effort) ? effort : (efforts[0] ?? "medium");
}

/**
 * Null, and so no label, when the crew has no lane for the vendor or the lane has neither figure.
 */
function costLabelOf({ crewLanes, crewCostNotice }: AgentConfigMenuProps, vendor: string): string | null {
  const lane = crewLanes.find((lane) => lane.vendor === vendor);
  const ordinal = lane?.costOrdinal ?? lane?.cost;
  // Compared with undefined rather than tested for truth, so a cost of 0 still gets its label.
  return ordinal === undefined ? null : formatCostOrdinalLabel(ordinal, crewCostNotice ?? undefined);
}
