export * from "./data-dir.ts";
export * from "./descriptor-log.ts";
export * from "./exit-codes.ts";
export * from "./lockfile.ts";
export * from "./operator-token.ts";
export * from "./process-alive.ts";
export * from "./runtime-detach.ts";
export * from "./start-claim.ts";
