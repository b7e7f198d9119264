export type { RunningJob } from "./job-run.ts";
export * from "./runner-host.ts";
export * from "./runner-host-options.ts";
export * from "./runner-pty.ts";
