import type { ZovaApiClient } from "@zova/client/api-client";
import type { ConsentAllStatus } from "@zova/contracts/consent/consent-all";
import { isVendorId } from "@zova/contracts/vendors/vendor-id";
import { decideConsentAllMigration } from "./settings.ts";

export interface StandingConsent {
  /** Null while unknown, which counts as off. */
  readonly status: ConsentAllStatus | null;
  /** Reads it from the brain. Never rejects: a failed read makes it unknown. */
  refresh(): Promise<ConsentAllStatus | null>;
  /** Turning it off also ends what was allowed under it. */
  set(enabled: boolean): Promise<void>;
  /** Another brain answers now: what the old one still says doesn't count. */
  forget(): void;
}

/** "Approve all agents" as the brain keeps it. The desktop only mirrors it. */
export function createStandingConsent(options: {
  client(): ZovaApiClient;
  hasLegacyFlag(): boolean;
  clearLegacyFlag(): void;
  onStatus(status: ConsentAllStatus | null): void;
}): StandingConsent {
  let status: ConsentAllStatus | null = null;
  let version = 0;
  let migratedWith: ZovaApiClient | undefined;
  let refreshing: Promise<void> | undefined;
  let writing: Promise<unknown> | undefined;

  /** Whether an answer still counts: the client is the same and nobody decided anew since. */
  const fence = () => {
    const at = version;
    const client = options.client();
    return () => at === version && client === options.client();
  };
  const apply = (next: ConsentAllStatus | null) => {
    status = next;
    options.onStatus(next);
  };

  async function read(): Promise<void> {
    const isCurrent = fence();
    const client = options.client();
    try {
      let { consentAll } = await client.getStandingConsentStatus();
      if (!isCurrent()) return;
      const migration = decideConsentAllMigration({
        hasFlip: consentAll.lastFlip !== null,
        legacyFullAuto: options.hasLegacyFlag(),
        envFullAuto: process.env.ZOVA_FULL_AUTO,
        envAlreadyApplied: migratedWith === client,
      });
      if (migration.action === "env-on") consentAll = await client.setConsentAll(true, "desktop", "env");
      migratedWith = client;
      if (migration.clearLegacy) options.clearLegacyFlag();
      if (isCurrent()) apply(consentAll);
    } catch {
      if (isCurrent()) apply(null);
    }
  }

  async function readOnce(): Promise<void> {
    refreshing ??= read();
    const current = refreshing;
    await current;
    if (refreshing === current) refreshing = undefined;
  }

  async function write(enabled: boolean, previous: Promise<unknown> | undefined): Promise<void> {
    const isCurrent = fence();
    const client = options.client();
    await previous?.catch(() => {});
    const [set, clear] = await Promise.allSettled([
      client.setConsentAll(enabled, "desktop"),
      enabled ? undefined : client.clearStandingConsent(),
    ]);
    if (isCurrent()) apply(set.status === "fulfilled" ? set.value : null);
    const failures = [
      set.status === "rejected" && "Could not change Approve all agents.",
      clear.status === "rejected" && "Could not clear standing-consent records.",
    ].filter((sentence) => sentence !== false);
    if (failures.length === 0) return;
    if (!enabled && set.status === "fulfilled") failures.push("Approve all agents is off.");
    if (!enabled && clear.status === "fulfilled") failures.push("Standing-consent records were cleared.");
    throw new Error(failures.join(" "));
  }

  return {
    get status() {
      return status;
    },
    async refresh() {
      if (writing) await writing.catch(() => {});
      else await readOnce();
      return status;
    },
    async set(enabled) {
      version++;
      const current = write(enabled, writing);
      writing = current;
      try {
        await current;
      } finally {
        if (writing === current) writing = undefined;
      }
    },
    forget() {
      version++;
      refreshing = undefined;
      writing = undefined;
      apply(null);
    },
  };
}

/** The desktop's own consent for the agents of some vendors; for none, it is taken back. */
export async function publishStandingConsent(client: ZovaApiClient, names: readonly string[]): Promise<void> {
  const vendors = names.filter(isVendorId);
  const own = { scope: "machine", grantedBy: "desktop" } as const;
  if (vendors.length === 0) await client.clearStandingConsent(own);
  else await client.setStandingConsent({ ...own, vendors, expiresAt: null });
}
