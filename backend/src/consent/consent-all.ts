/*
 * Keeps the switch for consent to all agents as a log: a flip adds a row, the newest row is the
 * state, and earlier flips stay in the table.
 */
import type { ConsentActor, ConsentAllStatus } from "@zova/contracts/consent/consent-all";
import type { Store } from "../storage/store.ts";

/** The newest flip counts. Until the first one, "Approve all agents" is off. */
export function getConsentAll(store: Store): ConsentAllStatus {
  const flip = store.get<{ enabled: number; actor: string; source: ConsentAllStatus["source"]; at: string }>(
    "SELECT enabled, actor, source, at FROM consent_flips ORDER BY id DESC LIMIT 1",
  );
  if (!flip) return { enabled: false, lastFlip: null, source: "default" };
  const { enabled, actor, source, at } = flip;
  return { enabled: enabled === 1, lastFlip: { actor: JSON.parse(actor), at }, source };
}

export function flipConsentAll(
  store: Store,
  enabled: boolean,
  actor: ConsentActor,
  source: Exclude<ConsentAllStatus["source"], "default">,
): ConsentAllStatus {
  // The reader picks the highest id, so newId has to give growing ids. The flag is stored as 1 or
  // 0 and the actor as JSON text, which getConsentAll turns back.
  store.insert("consent_flips", {
    id: store.newId(),
    enabled: Number(enabled),
    actor: JSON.stringify(actor),
    source,
    at: store.now(),
  });
  return getConsentAll(store);
}
