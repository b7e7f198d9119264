/*
 * Draws a switch between working on this machine and in the cloud, with notes and a picker of
 * cloud bindings after it. It holds no state: the chosen place comes in as a prop, and a click
 * only reports the wanted one through `onPlace`. `isCloudAvailable` decides both whether the cloud
 * button can be pressed and whether the picker may appear.
 */
import { Select } from "../controls/select.tsx";

/** The machine of ours elsewhere that can take the work. */
export interface CloudTarget {
  origin: string | null;
  label?: string | null;
  /** Why it can't take work now. */
  disabledReason?: string | null;
  /** What became of the last message sent there. */
  notice?: string | null;
  /**
   * The picker shows a binding's label, or its `workspaceKey` where the label is null or empty.
   */
  bindings?: readonly { id: string; label?: string | null; workspaceKey: string }[];
  bindingId?: string | null;
  onChooseBinding?: (bindingId: string) => void;
}

export type DispatchPlace = "local" | "cloud";

/**
 * Needs a non-empty origin and no reason against it. A reason of blanks alone counts as none.
 * After a true answer the compiler takes `origin` for a string.
 */
export function isCloudAvailable(target: CloudTarget | null | undefined): target is CloudTarget & { origin: string } {
  return Boolean(target?.origin && !target.disabledReason?.trim());
}

export interface DispatchTargetProps {
  target: CloudTarget;
  place: DispatchPlace;
  /**
   * While true, both buttons and the picker are disabled, so the target can't change under a
   * running turn.
   */
  running: boolean;
  onPlace: (place: DispatchPlace) => void;
}

/** Where the work runs: on this machine, or in the cloud. */
export function DispatchTarget({ target, place, running, onPlace }: DispatchTargetProps) {
  const available = isCloudAvailable(target);
  // Trimmed just as in `isCloudAvailable`, so a blank reason neither blocks the cloud nor leaves
  // an empty note.
  const reason = target.disabledReason?.trim();
  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: no form stands behind it. */}
      <div className="ui-segmented ui-segmented--sm" role="group" aria-label="Dispatch target">
        <PlaceButton on={place === "local"} disabled={running} onClick={() => onPlace("local")}>
          This Mac
        </PlaceButton>
        <PlaceButton
          on={place === "cloud"}
          disabled={running || !available}
          title={reason}
          onClick={() => onPlace("cloud")}
        >
          {target.label ? `Cloud · ${target.label}` : "Cloud"}
        </PlaceButton>
      </div>
      {reason && (
        <span className="composer__note" role="status">
          {reason}
        </span>
      )}
      {available && target.bindings && target.onChooseBinding && (
        <Select
          controlSize="sm"
          aria-label="Cloud workspace binding"
          placeholder="Choose a binding…"
          disabled={running}
          value={target.bindingId ?? ""}
          onValueChange={target.onChooseBinding}
          options={target.bindings.map(({ id, label, workspaceKey }) => ({ value: id, label: label || workspaceKey }))}
        />
      )}
      {target.notice && (
        <span className="composer__note composer__note--danger" role="alert" title={target.notice}>
          {target.notice}
        </span>
      )}
    </>
  );
}

function PlaceButton(props: { on: boolean; disabled: boolean; title?: string; onClick: () => void; children: string }) {
  // `on` is no attribute of a button, so it is taken out before the rest, children included, is
  // spread onto the element.
  const { on, ...rest } = props;
  return (
    <button type="button" className="ui-segmented__option" aria-pressed={on} data-state={on ? "on" : "off"} {...rest} />
  );
}
