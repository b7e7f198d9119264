import { RunnerHeartbeat } from "@zova/contracts/runtime/runner-heartbeat";
import { z } from "zod";
import { Done, waitMs } from "./forms.ts";
import { operation } from "./operation.ts";

export const brainOperations = {
  health: operation({
    method: "GET",
    path: "/health",
    access: "open",
    args: [],
    input: z.strictObject({}),
    answer: z.strictObject({
      status: z.literal("ok"),
      /** From these the desktop decides whether a running brain is still its own. */
      runtime: z.strictObject({
        version: z.string().optional(),
        bundlePath: z.string(),
        bundleState: z.enum(["present", "replaced", "missing"]),
        versionSource: z.literal("app-environment"),
      }),
    }),
  }),
  getGraphReadiness: operation({
    method: "GET",
    path: "/api/graph/readiness",
    access: "operator",
    args: [],
    timeoutMs: 1000,
    input: z.strictObject({}),
    answer: z.strictObject({ state: z.enum(["ready", "degraded", "warming"]), elapsedMs: z.int().optional() }),
  }),
  /**
   * Another text whenever something changed that a window shows. What only time changes isn't in it.
   * With `since` the answer waits for a text other than that one.
   */
  getRevision: operation({
    method: "GET",
    path: "/api/revision",
    access: "operator",
    args: [],
    input: z.strictObject({ since: z.string().max(100).optional(), waitMs }),
    answer: z.strictObject({ revision: z.string() }),
    pick: "revision",
  }),
  /** Without a host: the live runner of any host. */
  getRunner: operation({
    method: "GET",
    path: "/api/runner",
    access: "either",
    args: [],
    input: z.strictObject({ host: z.string().trim().min(1).max(200).optional() }),
    answer: RunnerHeartbeat,
  }),
  /** Sent while the operator has a window in front. */
  noteHumanPresent: operation({
    method: "POST",
    path: "/api/presence",
    access: "operator",
    args: ["surface"],
    input: z.strictObject({ surface: z.string().min(1).max(100) }),
    answer: Done,
  }),
};
