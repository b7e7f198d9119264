import { isLoopbackApiBase } from "@zova/client/loopback";
import type { SettingsFields } from "@zova/client/settings-file";
import type { GitHubCredential } from "@zova/contracts/github/github-credential";
import { type CrewConfig, DEFAULT_CREW_CONFIG, normalizeCrewConfig } from "../shared/crew-config.ts";
import type { RendererSettings } from "../shared/desktop-state.ts";
import { FLEET_VENDORS, isGlobalStandingConsent } from "../shared/fleet.ts";
import { DEFAULT_DESKTOP_PRESETS, type DesktopPreset, normalizeDesktopPresets } from "../shared/presets.ts";

/** The operator's preferences and the desktop's own coordinates. Members that this version doesn't know stay in it. */
export interface SettingsProfile {
  apiBase: string;
  /** The operator chose the address: moves of the brain aren't followed. */
  apiBaseExplicit?: boolean;
  /** The brain's token of now; the one that is saved is `operatorApiToken` beside the profile. */
  apiToken?: string;
  agentToken?: string;
  pollIntervalMs: number;
  autoUpdate: boolean;
  autoContinue: boolean;
  /** Mirrors the brain's approve-all consent, never the file. */
  fullAuto: boolean;
  fullAutoVendors: string[];
  /** What older versions kept in place of that consent. */
  legacyFullAuto?: boolean;
  portPreviewEnabled: boolean;
  attentionSoundEnabled: boolean;
  telemetryEnabled: boolean;
  telemetryDeviceId?: string;
  presets: DesktopPreset[];
  crew: CrewConfig;
  githubCredential?: GitHubCredential;
  lastRunVersion?: string;
  [member: string]: unknown;
}

const MIN_POLL_INTERVAL_MS = 1000;

export const DEFAULT_SETTINGS: Readonly<SettingsProfile> = {
  apiBase: process.env.ZOVA_API_BASE?.trim() || "http://localhost:4000",
  apiToken: process.env.ZOVA_API_TOKEN?.trim() || undefined,
  agentToken: process.env.ZOVA_AGENT_TOKEN?.trim() || undefined,
  pollIntervalMs: 5000,
  autoUpdate: false,
  autoContinue: true,
  fullAuto: false,
  fullAutoVendors: [],
  portPreviewEnabled: false,
  attentionSoundEnabled: false,
  telemetryEnabled: true,
  presets: [...DEFAULT_DESKTOP_PRESETS],
  crew: normalizeCrewConfig(DEFAULT_CREW_CONFIG),
};

/** The profile that a healthy file makes. */
export function settingsFromFields(fields: SettingsFields, telemetryEnabled: boolean): SettingsProfile {
  return {
    ...DEFAULT_SETTINGS,
    ...fields,
    apiBase: brainOrigin(String(fields.apiBase)) ?? DEFAULT_SETTINGS.apiBase,
    pollIntervalMs: Math.max(MIN_POLL_INTERVAL_MS, Number(fields.pollIntervalMs) || DEFAULT_SETTINGS.pollIntervalMs),
    telemetryEnabled,
    fullAuto: false,
    fullAutoVendors: [],
    legacyFullAuto: legacyFullAutoOf(fields),
    attentionSoundEnabled: fields.attentionSoundEnabled === true,
    presets: normalizeDesktopPresets(fields.presets),
    crew: normalizeCrewConfig(fields.crew),
  };
}

/** The address of a brain on this machine, or undefined for any other: tokens never go elsewhere. */
export function brainOrigin(text: string): string | undefined {
  if (!isLoopbackApiBase(text)) return undefined;
  const { origin, pathname, search, hash, username, password } = new URL(text);
  return pathname === "/" && !(search || hash || username || password) ? origin : undefined;
}

/** What the file shall hold. A member of value undefined leaves it: the brain's address and tokens are found anew at each start. */
export function persistableSettings(profile: SettingsProfile, operatorApiToken: string | undefined): SettingsFields {
  return {
    ...profile,
    apiBase: profile.apiBaseExplicit === true ? profile.apiBase : undefined,
    apiToken: operatorApiToken,
    agentToken: undefined,
    fullAuto: undefined,
    fullAutoVendors: undefined,
  };
}

/** What the pages see: never a token. */
export function toRendererSettings(profile: SettingsProfile, operatorApiToken: string | undefined): RendererSettings {
  return {
    apiBase: profile.apiBase,
    apiTokenSet: Boolean(operatorApiToken),
    autoUpdate: profile.autoUpdate,
    autoContinue: profile.autoContinue,
    fullAuto: profile.fullAuto,
    fullAutoVendors: [...profile.fullAutoVendors],
    portPreviewEnabled: profile.portPreviewEnabled,
    attentionSoundEnabled: profile.attentionSoundEnabled,
    telemetryEnabled: profile.telemetryEnabled,
    presets: profile.presets.map((preset) => ({ ...preset })),
    crew: normalizeCrewConfig(profile.crew),
  };
}

/** The fleet's vendors that a stored list names; without a list all of them or none. */
export function normalizeFullAutoVendors(value: unknown, all: boolean): string[] {
  if (!Array.isArray(value)) return all ? [...FLEET_VENDORS] : [];
  return FLEET_VENDORS.filter((vendor) => value.includes(vendor));
}

function legacyFullAutoOf({ legacyFullAuto, fullAuto, fullAutoVendors }: SettingsFields): boolean {
  if (typeof legacyFullAuto === "boolean") return legacyFullAuto;
  return isGlobalStandingConsent(normalizeFullAutoVendors(fullAutoVendors, fullAuto === true));
}

export interface BrainCoords {
  base: string;
  token?: string;
  agentToken?: string;
}

/** Whether the desktop follows its brain to where it is now. */
export function decideBrainCoordsApply({
  current,
  coords,
}: {
  current: SettingsProfile;
  coords: BrainCoords;
}): { action: "apply" } | { action: "skip"; reason: "pinned" | "unchanged" } {
  if (current.apiBaseExplicit === true) return { action: "skip", reason: "pinned" };
  const unchanged =
    coords.base === current.apiBase &&
    [undefined, current.apiToken].includes(coords.token) &&
    [undefined, current.agentToken].includes(coords.agentToken);
  return unchanged ? { action: "skip", reason: "unchanged" } : { action: "apply" };
}

/** `ZOVA_FULL_AUTO=1` turns approve-all on once, unless somebody has already decided. */
export function decideConsentAllMigration(now: {
  hasFlip: boolean;
  legacyFullAuto: boolean;
  envFullAuto: string | undefined;
  envAlreadyApplied: boolean;
}): { action: "env-on" | "none"; clearLegacy: boolean } {
  const envOn = now.envFullAuto === "1" && !now.envAlreadyApplied && !now.hasFlip;
  return { action: envOn ? "env-on" : "none", clearLegacy: now.legacyFullAuto };
}
