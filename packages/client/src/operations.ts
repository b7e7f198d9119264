/*
 * Joins the operations of all the areas into one flat table and derives the client's types from
 * it. An operation that is added to one of the spread groups shows up in the table and in all
 * three types without a change here; a new group has to be imported and spread. The names share
 * one space: if two groups used the same one, the later spread would silently replace the earlier.
 */
import { approvalOperations } from "./operations/approvals.ts";
import { brainOperations } from "./operations/brain.ts";
import { chatOperations } from "./operations/chats.ts";
import { checkoutOperations } from "./operations/checkouts.ts";
import { consentOperations } from "./operations/consent.ts";
import { controlOperations } from "./operations/control.ts";
import { crewOperations } from "./operations/crew.ts";
import { eventOperations } from "./operations/events.ts";
import { fleetOperations } from "./operations/fleet.ts";
import { gateOperations } from "./operations/gates.ts";
import { githubOperations } from "./operations/github.ts";
import { jobOperations } from "./operations/jobs.ts";
import { memoryOperations } from "./operations/memory.ts";
import { nativeChildOperations } from "./operations/native-children.ts";
import type { Methods } from "./operations/operation.ts";
import { peerOperations } from "./operations/peers.ts";
import { permissionOperations } from "./operations/permissions.ts";
import { portfolioOperations } from "./operations/portfolio.ts";
import { questionOperations } from "./operations/questions.ts";
import { runnerJobOperations } from "./operations/runner-jobs.ts";
import { runnerRuntimeOperations } from "./operations/runner-runtime.ts";
import { scheduleOperations } from "./operations/schedules.ts";
import { sessionOperations } from "./operations/sessions.ts";
import { streamOperations } from "./operations/streams.ts";
import { taskOperations } from "./operations/tasks.ts";
import { workflowOperations } from "./operations/workflows.ts";

/** Everything that the brain can be asked. */
export const operations = {
  ...approvalOperations,
  ...brainOperations,
  ...chatOperations,
  ...checkoutOperations,
  ...consentOperations,
  ...controlOperations,
  ...crewOperations,
  ...eventOperations,
  ...fleetOperations,
  ...gateOperations,
  ...githubOperations,
  ...jobOperations,
  ...memoryOperations,
  ...peerOperations,
  ...permissionOperations,
  ...nativeChildOperations,
  ...portfolioOperations,
  ...questionOperations,
  ...runnerJobOperations,
  ...runnerRuntimeOperations,
  ...scheduleOperations,
  ...sessionOperations,
  ...streamOperations,
  ...taskOperations,
  ...workflowOperations,
};

export type Operations = typeof operations;
/**
 * A union of the literal names, such as "createChat" or "getStandingConsentStatus", so a misspelt
 * name fails to compile.
 */
export type OperationName = keyof Operations;
/**
 * Derived from the table, so it can't name an operation that the table lacks.
 */
export type ZovaApi = Methods<Operations>;
