/*
 * A labelled checkbox with an optional explanation below it. It keeps no state: the box shows
 * `checked`, and a click only reports the wanted value to the parent.
 */
import { type ReactNode, useId } from "react";
import { CheckboxField } from "../controls/checkbox.tsx";

export interface SettingSwitchProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  label: ReactNode;
  note?: ReactNode;
}

/** One choice with what it means. */
export function SettingSwitch({ checked, onChange, label, note }: SettingSwitchProps) {
  // Ties the note to the checkbox for screen readers. It is unique per instance, so several
  // switches can share a page; without a note no reference is set, as it would point at nothing.
  const noteId = useId();
  return (
    <div className="setting-switch">
      <CheckboxField checked={checked} onCheckedChange={onChange} aria-describedby={note ? noteId : undefined}>
        {label}
      </CheckboxField>
      {note && (
        <p id={noteId} className="page-note">
          {note}
        </p>
      )}
    </div>
  );
}
