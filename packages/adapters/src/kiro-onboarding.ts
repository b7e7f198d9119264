/*
 * Builds the checklist that tells an operator whether Kiro can work here. One probe of the tool
 * feeds the first two steps; the workspace and the fleet are looked at on their own. Each step
 * carries its status, whether it blocks, and often a fix, and the verdict is drawn from the status
 * and the blocking flag alone.
 */
import type { Fleet } from "@zova/contracts/fleet/fleet";
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import type { KiroChecklist, KiroChecklistStep } from "@zova/contracts/vendors/kiro-checklist";
import { foreignKiroFiles } from "./compilers/kiro.ts";
import { probeVendor } from "./probe-vendor.ts";

/** How many seats Kiro has in the fleet. */
type KiroSeatReader = () => Promise<number>;

/**
 * A fleet without an entry for Kiro counts as 0 seats. A fleet that can't be fetched rejects
 * instead, which `seatStep` tells apart.
 */
export function kiroSeatReaderFrom(getFleet: () => Promise<Fleet>): KiroSeatReader {
  return async () => (await getFleet()).counts.kiro ?? 0;
}

/** Looks at everything that keeps Kiro from working for ZOVA, each with its fix. */
export async function runKiroOnboardingCheck(
  workspace: string | undefined,
  readSeats: KiroSeatReader,
  env: NodeJS.ProcessEnv = process.env,
): Promise<KiroChecklist> {
  const row = await probeVendor("kiro", env);
  const steps = [toolStep(row), signInStep(row), workspaceStep(workspace), await seatStep(readSeats)];
  // Only a blocking step that failed prevents readiness. A warning or a skipped step doesn't, so a
  // check without an open workspace can still be ready.
  return { steps, ready: !steps.some(({ status, blocking }) => status === "fail" && blocking) };
}

function toolStep({ installed, cliVersion, detail, fixHint }: VendorReadiness): KiroChecklistStep {
  const step = { id: "tool", title: "Kiro's command-line tool", blocking: true };
  if (installed) return { ...step, status: "ok", detail: `\`kiro-cli\` ${cliVersion ?? ""} is installed.` };
  return { ...step, status: "fail", detail, ...(fixHint && { fix: [fixHint] }) };
}

/**
 * Without the tool there is nothing to ask, so the step is skipped; `toolStep` already fails then
 * and blocks.
 */
function signInStep({ installed, authenticated, authState, detail, fixHint }: VendorReadiness): KiroChecklistStep {
  const step = { id: "sign-in", title: "Sign-in", blocking: true };
  if (!installed) return { ...step, status: "skipped", detail: "Install the tool first." };
  if (authenticated) return { ...step, status: "ok", detail };
  // A state that couldn't be read only warns, as the operator may well be signed in; another state
  // without a sign-in fails and blocks.
  return { ...step, status: authState === "unknown" ? "warn" : "fail", detail, ...(fixHint && { fix: [fixHint] }) };
}

function workspaceStep(workspace: string | undefined): KiroChecklistStep {
  const step = { id: "workspace", title: "The workspace's own Kiro files", blocking: true };
  if (!workspace) return { ...step, status: "skipped", detail: "No workspace is open." };
  // The answer is a path below the workspace: it is joined to it for the `mv` command in the fix.
  const foreign = foreignKiroFiles(workspace);
  if (!foreign) return { ...step, status: "ok", detail: "Nothing there would run beside ZOVA's agent." };
  return {
    ...step,
    status: "fail",
    detail: `Kiro would run what \`${foreign}\` says, whatever ZOVA allows.`,
    fix: [
      `Move it out of the way: \`mv ${quoted(`${workspace}/${foreign}`)} ${quoted(`${workspace}/${foreign}.off`)}\``,
    ],
  };
}

async function seatStep(readSeats: KiroSeatReader): Promise<KiroChecklistStep> {
  const step = { id: "seats", title: "Seats in the fleet", blocking: false };
  // Undefined stands for a failed reading, so that it isn't mistaken for 0 seats, which gives a
  // warning and a fix.
  const seats = await readSeats().catch(() => undefined);
  if (seats === undefined) return { ...step, status: "skipped", detail: "The fleet can't be read right now." };
  if (seats > 0) return { ...step, status: "ok", detail: `Kiro has ${seats} of them.` };
  return {
    ...step,
    status: "warn",
    detail: "Kiro has none, so it gets no work.",
    fix: ["Give Kiro a seat in the crew panel."],
  };
}

/** For a shell that the operator pastes it into. */
const quoted = (path: string) => (/^[\w./-]+$/.test(path) ? path : `'${path.replaceAll("'", "'\\''")}'`);
