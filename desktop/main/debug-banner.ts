/*
 * Lists, as one framed block of text, where this desktop keeps its data and logs, for someone who
 * looks for a fault.
 */
import { homedir } from "node:os";
import { join } from "node:path";
import { defaultRunnerLogRoot, runnerRuntimeLogPath } from "@zova/client/runner-log-path";
import { desktopLogPath } from "../lib/debug-mode.ts";
import type { Desktop } from "./context.ts";

/** Where everything is that helps to find a fault. */
export function debugBanner({ dataDir, settings, brainNews }: Desktop): string {
  const logs = join(dataDir, "logs");
  const rule = "─".repeat(72);
  // An empty label continues the row above it. If the brain's news has a line, the address is
  // replaced by a pointer to its log.
  const places = [
    ["data dir", dataDir],
    ["database", join(dataDir, "zova.db")],
    ["brain", brainNews.line ? "NOT STARTED — see brain.log" : settings.profile.apiBase],
    ["logs", `${join(logs, "brain.log")}   (the backend's JSON log)`],
    ["", `${runnerRuntimeLogPath(defaultRunnerLogRoot(homedir()), dataDir)} (bounded runner diagnostics)`],
    ["legacy", `${join(logs, "runner.log")} (legacy stop-only launches)`],
    ["runtime", "child-owned files; native stdout/stderr and live child tee are not captured"],
    ["", `${desktopLogPath(dataDir)} (main + renderer console)`],
    ["triage", `tar czf zova-report.tgz ${logs}`],
  ] as const;
  // Labels are padded to eleven characters so that the values line up: "logs" gets seven spaces,
  // an empty label eleven.
  const lines = places.map(([label, value]) => ` ${label.padEnd(11)}${value}`);
  return `${[rule, " ZOVA debug mode (ZOVA_DEBUG=1)", ...lines, rule].join("\n")}\n`;
}
