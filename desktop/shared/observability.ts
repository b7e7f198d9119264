/*
 * Fixes the values that the observability views choose from; vendors and roles come from the
 * contracts and follow their changes.
 */
import { VendorId } from "@zova/contracts/vendors/vendor-id";
import { AGENT_ROLES_IPC } from "./ipc.ts";

export const OBSERVABILITY_ACCESS_REASONS = [
  "signed-out",
  "identity-unreadable",
  "identity-forbidden",
  "not-certified",
] as const;
export const OBSERVABILITY_LOG_SOURCES = ["brain", "runner"] as const;

export const ADMIN_ANALYTICS_PANELS = ["usage", "ai", "trace", "health", "errors"] as const;
/** In days. */
export const ADMIN_ANALYTICS_WINDOWS = [1, 7, 30, 90] as const;
/**
 * Every id of the contract's enum, "fake" included.
 */
export const ADMIN_ANALYTICS_VENDORS = VendorId.options;
export const ADMIN_ANALYTICS_ROLES = AGENT_ROLES_IPC;
export const ADMIN_ANALYTICS_WORKER_COVERAGE = "observed worker lanes only; coordinator coverage unknown";
