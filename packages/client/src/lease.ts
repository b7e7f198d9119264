/** The header in which a runner shows that it works for its host. */
export const LEASE_HEADER = "x-zova-lease";

/** For a runner's `ZovaApiClient`: every request carries the lease. */
export function fetchWithLease(fetcher: typeof fetch, lease: string): typeof fetch {
  return (input, init) => {
    const headers = new Headers(init?.headers);
    headers.set(LEASE_HEADER, lease);
    return fetcher(input, { ...init, headers });
  };
}
