/*
 * Turns the operation table into a client whose methods send HTTP requests to the brain on this
 * machine. A method call is folded into one input object, sent by `requestOperation`, and cut down
 * to the member that the row picks. All methods of a client share one set of coordinates, so when
 * a failed call learns a new address or token, later calls use it too. A failed request is sent at
 * most once more, and only when that can help and does no harm.
 */
import { ZovaApiHttpError } from "./api-error.ts";
import { isLoopbackApiBase } from "./loopback.ts";
import type { Operation } from "./operations/operation.ts";
import { operations, type ZovaApi } from "./operations.ts";
import { parseJson } from "./parse-json.ts";

export interface Coordinates {
  baseUrl: string;
  apiToken?: string | undefined;
}

/** Answers where the brain is now, or nothing when it didn't move. */
export type Rebase = () => Coordinates | undefined | null | Promise<Coordinates | undefined | null>;

/** As much of `fetch` as a question to the brain needs. */
export type Fetcher = (
  url: string,
  request: { method: string; headers: Record<string, string>; body?: string; redirect: "error"; signal: AbortSignal },
) => Promise<Pick<Response, "ok" | "status" | "text">>;

export type ZovaApiClient = ZovaApi;

/** One method for each row of the operation table, as own properties. The fourth argument is always absent. */
export const ZovaApiClient = class {
  constructor(baseUrl: string, fetcher: Fetcher, token?: string, _absent?: undefined, rebase?: Rebase) {
    const call = createCall(fetcher, { baseUrl, apiToken: token }, rebase);
    for (const [name, row] of Object.entries<Operation>(operations)) {
      Object.assign(this, { [name]: (...args: unknown[]) => call(row, args) });
    }
  }
} as unknown as new (
  baseUrl: string,
  fetcher: Fetcher,
  token?: string,
  absent?: undefined,
  rebase?: Rebase,
) => ZovaApiClient;

function createCall(fetcher: Fetcher, start: Coordinates, rebase: Rebase | undefined) {
  let coordinates = start;

  async function send(row: Operation, input: Record<string, unknown>): Promise<unknown> {
    // Remembers what this try used, because a parallel call may replace `coordinates` while it
    // waits. The comparison below then sees the move even if `rebase` reports nothing.
    const used = coordinates;
    try {
      return await requestOperation(fetcher, used, row, input);
    } catch (error) {
      const refused = error instanceof ZovaApiHttpError;
      // Any refusal other than 401 is final, so `rebase` isn't even asked.
      if (refused && error.status !== 401) throw error;
      const now = await rebase?.();
      // A new place without a token keeps the one used so far.
      if (now) coordinates = { baseUrl: now.baseUrl, apiToken: now.apiToken ?? used.apiToken };
      const moved = coordinates.baseUrl !== used.baseUrl || coordinates.apiToken !== used.apiToken;
      // What was refused had no effect, but only another token helps. What got no answer may have had one.
      const helps = refused ? moved : isRepeatable(row) && (moved || (error as Error).name !== "TimeoutError");
      if (!helps) throw error;
      // Stands outside the `try`, so a second failure goes straight to the caller.
      return requestOperation(fetcher, coordinates, row, input);
    }
  }

  return async (row: Operation, args: readonly unknown[]): Promise<unknown> => {
    // The input is built once, before the first try, so that a repeat carries the same generated
    // key.
    const answer = await send(row, inputOf(row, args));
    return row.pick ? (answer as Record<string, unknown>)[row.pick] : answer;
  };
}

function inputOf(row: Operation, args: readonly unknown[]): Record<string, unknown> {
  // The object after the positional arguments holds the remaining members. With `row.args` as
  // `["id"]`, the arguments `"a", { x: 1 }` give `{ x: 1, id: "a" }`; a positional value wins over
  // a member of the same name.
  const input: Record<string, unknown> = { ...(args[row.args.length] as object | undefined) };
  row.args.forEach((name, index) => {
    input[name] = args[index];
  });
  // A key from the caller is kept; only a missing or null one is generated.
  if (row.key) input[row.key] ??= crypto.randomUUID();
  return input;
}

/** One request, without another try. */
export async function requestOperation(
  fetcher: Fetcher,
  { baseUrl, apiToken }: Coordinates,
  row: Operation,
  input: Record<string, unknown>,
): Promise<unknown> {
  // Has to come before the request, which would carry the token.
  if (!isLoopbackApiBase(baseUrl)) throw new Error(`The brain is on this machine: ${baseUrl} gets no token.`);
  // A copy, because members used in the path are deleted from it while `input` must stay whole for
  // a second try.
  const rest = { ...input };
  const path = row.path.replace(/:(\w+)/g, (_, name: string) => {
    delete rest[name];
    return encodeURIComponent(String(input[name]));
  });
  const inQuery = row.method === "GET" || row.method === "DELETE";
  const response = await fetcher(baseUrl.replace(/\/+$/, "") + path + (inQuery ? queryOf(rest) : ""), {
    method: row.method,
    headers: {
      ...(apiToken && { authorization: `Bearer ${apiToken}` }),
      ...(!inQuery && { "content-type": "application/json" }),
    },
    ...(!inQuery && { body: JSON.stringify(rest) }),
    redirect: "error",
    signal: AbortSignal.timeout(timeoutOf(row, input)),
  });
  const text = await response.text();
  if (!response.ok) throw new ZovaApiHttpError(response.status, parseJson(text));
  return JSON.parse(text);
}

function queryOf(members: Record<string, unknown>): string {
  const query = new URLSearchParams();
  for (const [name, value] of Object.entries(members)) {
    // An array repeats its name, so `{ a: [1, 2] }` becomes `?a=1&a=2`. Null and undefined are
    // left out, also inside arrays.
    for (const item of Array.isArray(value) ? value : [value]) {
      if (item !== undefined && item !== null) query.append(name, String(item));
    }
  }
  return query.size > 0 ? `?${query}` : "";
}

function timeoutOf(row: Operation, input: Record<string, unknown>): number {
  // Time that the brain is asked to wait is added on top: `waitMs` 30000 with no `timeoutMs` gives
  // 40000 ms.
  return (row.timeoutMs ?? 10_000) + (typeof input.waitMs === "number" ? input.waitMs : 0);
}

function isRepeatable(row: Operation): boolean {
  // A read changes nothing, and a row with a key sends the same key on both tries.
  return row.method === "GET" || row.key !== undefined;
}
