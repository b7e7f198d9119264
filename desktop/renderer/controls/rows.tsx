import type { ReactNode } from "react";

export interface Row {
  label: ReactNode;
  value: ReactNode;
  tone?: string;
}

/** Facts with their names, one a line. */
export function Rows({ rows }: { rows: readonly Row[] }) {
  return (
    <dl className="ui-rows">
      {rows.map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: labels may repeat; rows hold no state.
        <div key={`${row.label}:${index}`} className="ui-rows__row" data-tone={row.tone}>
          <dt>{row.label}</dt>
          <dd>{row.value}</dd>
        </div>
      ))}
    </dl>
  );
}
