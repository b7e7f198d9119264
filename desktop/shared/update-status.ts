export type UpdateStatus =
  | { state: "idle" | "checking" }
  | { state: "available" | "up-to-date" | "downloaded"; version: string }
  | { state: "downloading"; percent: number }
  | { state: "waiting-for-work"; version: string; lanes: string[] }
  | { state: "updated"; version: string; from?: string }
  | { state: "error"; message: string };
