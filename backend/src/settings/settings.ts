import type { Store } from "../storage/store.ts";

/** What the brain itself remembers for the operator, with what holds until it is set. */
const defaults = { fleetResizerFrozen: false, warmSessions: false };

type Settings = typeof defaults;

export function readSetting<Key extends keyof Settings>(store: Store, key: Key): Settings[Key] {
  const row = store.get<{ value: string }>("SELECT value FROM settings WHERE key = ?", [key]);
  return row ? JSON.parse(row.value) : defaults[key];
}

export function writeSetting<Key extends keyof Settings>(store: Store, key: Key, value: Settings[Key]): void {
  store.run(
    `INSERT INTO settings VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
    [key, JSON.stringify(value), store.now()],
  );
}
