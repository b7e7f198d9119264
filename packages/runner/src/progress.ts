import type { JobProgress } from "@zova/contracts/jobs/job-report";

const PERIOD_MS = 1000;

/** Tells the brain what an agent is at, at most once a second; only the newest word of each kind counts. */
export function createProgress(report: (progress: JobProgress) => Promise<unknown>) {
  let news: JobProgress = {};
  let timer: NodeJS.Timeout | undefined;
  let telling: Promise<unknown> = Promise.resolve();

  function flush(): void {
    clearTimeout(timer);
    timer = undefined;
    const told = news;
    news = {};
    if (Object.keys(told).length > 0) telling = telling.then(() => report(told)).catch(() => {});
  }

  return {
    tell(progress: JobProgress): void {
      news = { ...news, ...progress };
      timer ??= setTimeout(flush, PERIOD_MS);
    },
    async end(): Promise<void> {
      flush();
      await telling;
    },
  };
}
