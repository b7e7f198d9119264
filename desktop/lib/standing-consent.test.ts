/*
 * Drives createStandingConsent with a mocked client and checks what it mirrors, what it writes and
 * what it says when a write fails in part. consentWith gives each case its own consent and mocks,
 * so call counts don't carry over. The stubbed environment variable is taken back after each test.
 */
import type { ZovaApiClient } from "@zova/client/api-client";
import type { ConsentAllStatus } from "@zova/contracts/consent/consent-all";
import { afterEach, expect, test, vi } from "vitest";
import { createStandingConsent } from "./standing-consent.ts";

/**
 * A lastFlip that isn't null is how the consent sees that somebody has decided; enabled alone
 * doesn't tell.
 */
const status = (enabled: boolean, flipped = false): ConsentAllStatus => ({
  enabled,
  lastFlip: flipped ? { actor: { surface: "cli" }, at: "2027-01-01T00:00:00.000Z" } : null,
  source: "operator",
});

function consentWith(brain: {
  status?: () => Promise<ConsentAllStatus>;
  set?: Error;
  clear?: Error;
  legacy?: boolean;
}) {
  // One object for every client() call: the consent compares clients by identity, and a new object
  // each time would make all answers look stale.
  const client = {
    getStandingConsentStatus: vi.fn(async () => ({ consentAll: await (brain.status?.() ?? status(false)) })),
    setConsentAll: vi.fn(async (enabled: boolean) => {
      if (brain.set) throw brain.set;
      return status(enabled, true);
    }),
    clearStandingConsent: vi.fn(async () => {
      if (brain.clear) throw brain.clear;
    }),
  };
  const clearLegacyFlag = vi.fn();
  const consent = createStandingConsent({
    client: () => client as unknown as ZovaApiClient,
    hasLegacyFlag: () => brain.legacy === true,
    clearLegacyFlag,
    onStatus: () => {},
  });
  return { consent, client, clearLegacyFlag };
}

afterEach(() => void vi.unstubAllEnvs());

test("looks read the brain once at a time; one that fails makes it unknown", async () => {
  let answer: Promise<ConsentAllStatus> = Promise.resolve(status(true));
  const { consent, client } = consentWith({ status: () => answer });
  expect(await Promise.all([consent.refresh(), consent.refresh()])).toMatchObject([
    { enabled: true },
    { enabled: true },
  ]);
  // The second refresh found the first still running and waited for the same promise, so two
  // answers cost one request.
  expect(client.getStandingConsentStatus).toHaveBeenCalledTimes(1);
  answer = Promise.reject(new Error("gone"));
  expect(await consent.refresh()).toBeNull();
});

test("what was read before a decision or of another brain doesn't count", async () => {
  // The mock's promise puts its resolver here, so the test chooses when the read ends.
  let answer = (_status: ConsentAllStatus) => {};
  const { consent } = consentWith({ status: () => new Promise((resolve) => (answer = resolve)) });
  // The read starts first and is answered last. After set(true) the known status is on, after
  // forget() it is null, and the late "off" may replace neither.
  for (const overtake of [() => consent.set(true), () => consent.forget()]) {
    const late = consent.refresh();
    await overtake();
    const known = consent.status;
    answer(status(false));
    await late;
    expect(consent.status).toBe(known);
  }
});

test("the environment turns it on once, unless somebody has decided; an older setting is only put away", async () => {
  vi.stubEnv("ZOVA_FULL_AUTO", "1");
  const fresh = consentWith({ legacy: true });
  await fresh.consent.refresh();
  await fresh.consent.refresh();
  // The mock goes on answering "off" without a flip, so only the client remembered from the first
  // refresh prevents a second write.
  expect(fresh.client.setConsentAll.mock.calls).toEqual([[true, "desktop", "env"]]);
  expect(fresh.clearLegacyFlag).toHaveBeenCalled();

  const decided = consentWith({ status: async () => status(false, true) });
  await decided.consent.refresh();
  expect(decided.client.setConsentAll).not.toHaveBeenCalled();
});

const refused = new Error("refused");
test.each([
  [true, { set: refused }, "Could not change Approve all agents."],
  [false, { set: refused }, "Could not change Approve all agents. Standing-consent records were cleared."],
  [false, { clear: refused }, "Could not clear standing-consent records. Approve all agents is off."],
  [
    false,
    { set: refused, clear: refused },
    "Could not change Approve all agents. Could not clear standing-consent records.",
  ],
])("setting it to %s with %j tells exactly what happened", async (enabled, brain, sentence) => {
  const { consent } = consentWith(brain);
  // An Error as the expectation compares the whole message; a plain string would also accept a
  // part of it.
  await expect(consent.set(enabled)).rejects.toThrow(new Error(sentence));
});
