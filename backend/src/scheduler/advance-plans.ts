import { advanceWorkflows } from "../workflows/advance-workflows.ts";
import type { Pass } from "./scheduler.ts";

export const advancePlans: Pass = { name: "advance the workflows", everyMs: 5000, run: advanceWorkflows };
