import { randomUUID } from "node:crypto";
import { isDeepStrictEqual } from "node:util";
import { discardObservatoryEvents } from "./observatory-spool.ts";
import {
  changeSettingsFile,
  readSettingsFile,
  replaceDamagedSettingsFile,
  type SettingsFields,
} from "./settings-file.ts";

/** Whether this machine's owner lets ZOVA count what it does, and the name that the counts go by. */
interface ObservatoryConsent {
  enabled: boolean;
  deviceId?: string;
}

/**
 * The consent that settings hold. Nothing said yet counts as yes; settings that can't be read (undefined) count as
 * no, since a refusal may be what they hold.
 */
export function observatoryConsentFromProfileFields(fields: SettingsFields | undefined): ObservatoryConsent {
  if (!fields || fields.telemetryEnabled === false) return { enabled: false };
  const { telemetryDeviceId } = fields;
  return { enabled: true, ...(typeof telemetryDeviceId === "string" && { deviceId: telemetryDeviceId }) };
}

export function readObservatoryConsent(dataDir: string): ObservatoryConsent {
  const { health, fields } = readSettingsFile(dataDir);
  return observatoryConsentFromProfileFields(health === "absent" ? {} : fields);
}

/** Answers the consent as stored, or undefined when it couldn't be. Without consent nothing that was counted stays. */
export function writeObservatoryConsent(dataDir: string, enabled: boolean): ObservatoryConsent | undefined {
  try {
    const fields = changeSettingsFile(dataDir, (held) => ({
      ...held,
      ...consentFields(enabled, held.telemetryDeviceId),
    }));
    if (!enabled) discardObservatoryEvents(dataDir);
    return observatoryConsentFromProfileFields(fields);
  } catch {
    return undefined;
  }
}

/**
 * Saves the given members and keeps every other one that the file holds; undefined removes one. The consent stays as
 * it is in the file, whatever the record says: another process may have withdrawn it since the record was read.
 * `known` is what the writer last saved or read: where its own value is still the same, the file's newer one stays.
 */
export function writeSettingsPreservingObservatoryConsent(
  dataDir: string,
  record: SettingsFields,
  known?: SettingsFields,
): void {
  changeSettingsFile(dataDir, (held) => {
    const untouched = Object.entries(held).filter(([name]) => known && isDeepStrictEqual(record[name], known[name]));
    const { telemetryEnabled, telemetryDeviceId } = held;
    return { ...held, ...record, ...Object.fromEntries(untouched), telemetryEnabled, telemetryDeviceId };
  });
}

/** A damaged file can't tell the consent, so the person chooses anew. */
export function replaceMalformedObservatoryProfile(
  dataDir: string,
  record: SettingsFields,
  { telemetryEnabled }: { telemetryEnabled: boolean },
): { backupPath: string } {
  const fields = { ...record, ...consentFields(telemetryEnabled, undefined) };
  return { backupPath: replaceDamagedSettingsFile(dataDir, fields) };
}

function consentFields(enabled: boolean, deviceId: unknown): SettingsFields {
  return { telemetryEnabled: enabled, telemetryDeviceId: enabled ? (deviceId ?? randomUUID()) : undefined };
}
