/*
 * Checks the scope text that gateFacts derives from gate tags, including shortened ids and an
 * unknown action.
 */
import { expect, it } from "vitest";
import { gateFacts } from "./gate-facts.ts";

// Codex is named first in the tag but expected second, which proves the sorting.
it.each([
  ["set_fleet codex=2,claude-code=1", "Claude Code 1 · Codex 2"],
  ["set_fleet none", "No fleet-count change"],
  ["apply_workflow runId=w1 proposal=0123456789abcdef", "Workflow w1 · proposal 0123456789ab"],
  ["raise_budget jobId=0123456789 pool=60000 children=4", "Job 01234567 · pool 60000 ms · concurrent children 4"],
  ["open_the_door now", undefined],
])("[gate:%s] is about %s", (tag, scope) => expect(gateFacts(`[gate:${tag}]`)?.scope).toBe(scope));
