/*
 * Lists the duties that the scheduler repeats. Each gets its own timer, so none may rely on
 * another having run just before it.
 */
import { advancePlans } from "./advance-plans.ts";
import { endLapsedOccurrences } from "./end-lapsed-occurrences.ts";
import { followClock } from "./follow-clock.ts";
import { forgetOldRequests } from "./forget-old-requests.ts";
import type { Pass } from "./scheduler.ts";
import { settleJobs } from "./settle-jobs.ts";
import { tidyDatabase } from "./tidy-database.ts";

export const passes: readonly Pass[] = [
  followClock,
  settleJobs,
  advancePlans,
  endLapsedOccurrences,
  forgetOldRequests,
  tidyDatabase,
];
