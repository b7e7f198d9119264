import type { Fetcher } from "./api-client.ts";

/** The header in which a runner shows that it works for its host. */
export const LEASE_HEADER = "x-zova-lease";

/** For a runner's `ZovaApiClient`: every request carries the lease. */
export function fetchWithLease(fetcher: Fetcher, lease: string): Fetcher {
  return (url, request) => fetcher(url, { ...request, headers: { ...request.headers, [LEASE_HEADER]: lease } });
}
