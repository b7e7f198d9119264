import type { SqlValue } from "./store.ts";

/** A condition for each column whose value is given. The names are ours, the values are bound. */
export function where(columns: Readonly<Record<string, SqlValue | undefined>>) {
  const given = Object.entries(columns).filter((entry): entry is [string, SqlValue] => entry[1] !== undefined);
  const conditions = given.map(([name]) => `${name} = @${name}`);
  return { condition: conditions.join(" AND ") || "1", values: Object.fromEntries(given) };
}
