/** For tables that nothing may change while the program runs. */
export function frozen<const Table extends object>(table: Table): Table {
  for (const value of Object.values(table)) {
    if (typeof value === "object" && value !== null) frozen(value);
  }
  return Object.freeze(table);
}
