/*
 * Lists the active jobs again and again and interrupts the new ones side by side, until a listing
 * has nobody left to ask.
 */
import type { ZovaApiClient } from "@zova/client/api-client";

/** Asks every job at work to stop, each once, also those that start meanwhile. */
export async function stopAll(client: Pick<ZovaApiClient, "listDispatchJobs" | "interruptDispatchJob">) {
  const asked = new Set<string>();
  const failedJobIds: string[] = [];
  for (;;) {
    const active = await client.listDispatchJobs({ activeOnly: true, limit: 200 });
    const fresh = active.filter(({ id, interruptRequested }) => !interruptRequested && !asked.has(id));
    // A failed request counts as asked and isn't repeated: 5 asked with 1 failure give requested 5
    // and stopped 4.
    if (fresh.length === 0) return { requested: asked.size, stopped: asked.size - failedJobIds.length, failedJobIds };
    await Promise.all(
      fresh.map(async ({ id }) => {
        asked.add(id);
        await client.interruptDispatchJob(id).catch(() => failedJobIds.push(id));
      }),
    );
  }
}
