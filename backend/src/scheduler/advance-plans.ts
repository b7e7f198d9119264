import { noteDueSchedules } from "../schedules/schedules.ts";
import { advanceWorkflows } from "../workflows/advance-workflows.ts";
import type { Pass } from "./scheduler.ts";

/** What was planned and whose turn has come. */
export const advancePlans: Pass = {
  name: "advance the plans",
  everyMs: 5000,
  run: (store) => {
    store.write(() => noteDueSchedules(store));
    advanceWorkflows(store);
  },
};
