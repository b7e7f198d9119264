/*
 * Spreads the row tables into one and derives the client's type from it; on a shared name the
 * stream row wins.
 */
import { chatOperations } from "./chats.ts";
import type { Methods } from "./operation.ts";
import { streamOperations } from "./streams.ts";

/** Everything that the brain can be asked. */
export const operations = {
  ...chatOperations,
  ...streamOperations,
};

export type Operations = typeof operations;
export type OperationName = keyof Operations;
export type ZovaApi = Methods<Operations>;
export * from "./operation.ts";
