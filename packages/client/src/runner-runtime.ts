/*
 * Lets the desktop and a runner talk to the broker of runner runtimes through one typed client.
 * Each method hands its input and a row of the operation table to `ask`, which chooses the token,
 * sends the request over the local fetch and parses the answer. Handing over the lease is a
 * separate function because it takes its host and lease together with the coordinates.
 */
import type {
  RunnerRuntimeIdentity,
  RunnerRuntimeLease,
  RunnerRuntimeObservation,
  RunnerRuntimeRegistration,
  RunnerRuntimeState,
} from "@zova/contracts/runtime/runner-broker";
import type { z } from "zod";
import { requestOperation } from "./api-client.ts";
import { fetchLocal } from "./fetch-local.ts";
import type { Operation } from "./operations/operation.ts";
import { runnerRuntimeOperations as rows } from "./operations/runner-runtime.ts";

export { RUNNER_RUNTIME_LIMITS } from "./operations/runner-runtime.ts";

interface RunnerRuntimeCoords {
  apiBase: string;
  /** The desktop's: it may ask, stop and release. */
  operatorToken?: string;
  /** The runner's own: it may only report itself. */
  agentToken?: string;
}

export interface RunnerRuntimeClient {
  describe(host: string): Promise<RunnerRuntimeState>;
  stop(runtime: RunnerRuntimeIdentity): Promise<RunnerRuntimeState>;
  independent(registration: RunnerRuntimeRegistration): Promise<void>;
  observe(lease: RunnerRuntimeLease): Promise<RunnerRuntimeObservation>;
}

export function createRunnerRuntimeClient(coords: RunnerRuntimeCoords): RunnerRuntimeClient {
  return {
    describe: (host) => ask(coords, rows.runnerRuntimeDescribe, { host }),
    // Picks the three members by name, so nothing else that the object carries is sent.
    stop: ({ host, pid, incarnation }) => ask(coords, rows.runnerRuntimeStop, { host, pid, incarnation }),
    independent: async (registration) => {
      await ask(coords, rows.runnerRuntimeIndependent, registration);
    },
    observe: (lease) => ask(coords, rows.runnerRuntimeObserve, lease),
  };
}

/** From here on only the holder of this lease is the host's runner. */
export async function authorizeRunnerLease(
  coords: RunnerRuntimeCoords & { host: string; lease: string },
): Promise<void> {
  // Host and lease are taken out one by one to keep the tokens and the base address out of the
  // input.
  await ask(coords, rows.authorizeRunnerLease, { host: coords.host, lease: coords.lease });
}

async function ask<Row extends Operation>(
  { apiBase, operatorToken, agentToken }: RunnerRuntimeCoords,
  row: Row,
  input: z.input<Row["input"]>,
): Promise<z.output<Row["answer"]>> {
  // The row decides, not the caller: any access other than "agent" uses the operator's token, even
  // when only an agent token was given.
  const apiToken = row.access === "agent" ? agentToken : operatorToken;
  const answer = await requestOperation(fetchLocal, { baseUrl: apiBase, apiToken }, row, input);
  // Throws when the answer doesn't fit the row's schema.
  return row.answer.parse(answer) as z.output<Row["answer"]>;
}
