export * from "./compose-prompt.ts";
export * from "./continuation.ts";
export * from "./ended-workers.ts";
export * from "./queue-turn.ts";
export * from "./reconcile-terminal-job.ts";
export * from "./run-chat-turn.ts";
export * from "./stuck-pattern.ts";
